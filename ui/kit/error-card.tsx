import './error-card.css';
import { CircleAlert } from 'lucide-react';
import type { ReactNode } from 'react';

interface Props {
  title?: string;
  /** What happened and what to do. */
  children: ReactNode;
  /** A button that tries again, or mends it. */
  action?: ReactNode;
  tone?: 'bad' | 'warn';
}

/** Stands next to what failed. */
export const ErrorCard = ({ title, children, action, tone = 'bad' }: Props) => (
  <div className="ui-error-card" role="alert" data-tone={tone}>
    <CircleAlert aria-hidden="true" />
    <div>
      {title && <h3>{title}</h3>}
      <p>{children}</p>
    </div>
    {action}
  </div>
);
