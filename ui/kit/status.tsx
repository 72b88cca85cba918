import './status.css';
import type { ReactNode } from 'react';

interface Props {
  state: 'ready' | 'busy' | 'idle' | 'failed';
  children: ReactNode;
}

/** How something stands, in a word behind a dot. */
export const Status = ({ state, children }: Props) => (
  <span className="ui-status" data-state={state}>
    {children}
  </span>
);
