import './notice.css';
import type { ReactNode } from 'react';

interface Props {
  /** What assistive technology reads in place of the text. */
  label?: string;
  /** What is missing, with a button for the way to it. */
  children: ReactNode;
}

/** One line above the work that it holds up. */
export const Notice = ({ label, children }: Props) => (
  <div className="ui-notice" role="status" aria-label={label}>
    <i aria-hidden="true">!</i>
    <p>{children}</p>
  </div>
);
