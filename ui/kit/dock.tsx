import './dock.css';
import type { ButtonHTMLAttributes, HTMLAttributes } from 'react';

/** Along the bottom of a page: four equal places for its panels' buttons, and a small fifth one. */
export const Dock = ({ className = '', ...rest }: HTMLAttributes<HTMLDivElement>) => (
  <div className={`ui-dock ${className}`} {...rest} />
);

type Props = ButtonHTMLAttributes<HTMLButtonElement> & {
  /** What it opens is open. */
  open: boolean;
};

export const DockButton = ({ open, className = '', ...rest }: Props) => (
  <button
    type="button"
    className={`ui-dock-button ${className}`}
    aria-expanded={open}
    data-open={open}
    {...rest}
  />
);
