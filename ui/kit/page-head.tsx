/*
 * Draws a page's header: `title` and `line` go to `RunTitle`, the children follow beside that
 * block, and `ref` reaches the header element.
 */
import './page-head.css';
import type { ReactNode, Ref } from 'react';
import { RunTitle } from './run-title.tsx';

interface Props {
  ref?: Ref<HTMLElement>;
  title: ReactNode;
  line: ReactNode;
  /** The page's one main button. */
  children?: ReactNode;
}

export const PageHead = ({ ref, title, line, children }: Props) => (
  <header ref={ref} className="vel-head">
    <div>
      <RunTitle title={title} sub={line} />
    </div>
    {children}
  </header>
);
