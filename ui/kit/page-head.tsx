import './page-head.css';
import type { ReactNode } from 'react';
import { RunTitle } from './run-title.tsx';

interface Props {
  title: ReactNode;
  line: ReactNode;
  /** The page's one main button. */
  children?: ReactNode;
}

export const PageHead = ({ title, line, children }: Props) => (
  <header className="vel-head">
    <div>
      <RunTitle title={title} sub={line} />
    </div>
    {children}
  </header>
);
