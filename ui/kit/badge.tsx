import './badge.css';
import type { ReactNode } from 'react';

interface Props {
  tone?: 'neutral' | 'accent' | 'good' | 'info' | 'warn' | 'bad';
  children: ReactNode;
}

/** A word or a number beside what it says something about. */
export const Badge = ({ tone, children }: Props) => (
  <span className="ui-badge" data-tone={tone}>
    {children}
  </span>
);
