/*
 * Gives the kit its plain buttons, a spinner and a progress bar. They hold no state: look and size
 * go out as class names and data attributes, and remaining button props are passed on to the
 * element.
 */
import type { ButtonHTMLAttributes, ComponentProps } from 'react';
import { passFocusOn } from './pass-focus-on.ts';

type ButtonProps = ComponentProps<'button'> & {
  kind?: 'plain' | 'primary' | 'quiet' | 'danger';
  size?: 'small' | 'medium' | 'large';
};

/**
 * The remaining props are spread last, so a caller can turn `type` into "submit", while
 * `className` is taken out first and added to the button's own.
 */
export const Button = ({ kind, size, className = '', ...rest }: ButtonProps) => (
  <button
    type="button"
    className={`ui-button ${className}`}
    data-kind={kind}
    data-size={size}
    {...rest}
  />
);

type IconButtonProps = ButtonHTMLAttributes<HTMLButtonElement> & {
  /** The button's tooltip, and its name for assistive technology. */
  label: string;
  size?: 'small' | 'medium';
};

export const IconButton = ({ label, size, className = '', ...rest }: IconButtonProps) => (
  <button
    ref={passFocusOn}
    type="button"
    className={`ui-icon-button ${className}`}
    data-size={size}
    title={label}
    aria-label={label}
    {...rest}
  />
);

export const Spinner = ({ label = 'Working' }: { label?: string }) => (
  <span className="ui-spinner" role="progressbar" aria-label={label} />
);

interface ProgressProps {
  label: string;
  /** From 0 to 1; null while nobody knows, which keeps the bar moving. */
  value: number | null;
}

export const Progress = ({ label, value }: ProgressProps) => {
  // Values outside the range are clamped: 1.3 fills the bar and reads 100, while 0.456 gives a
  // width of 45.6% and is announced as 46.
  const share = value === null ? null : Math.min(1, Math.max(0, value));
  return (
    <div
      className="ui-progress"
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={share === null ? undefined : Math.round(share * 100)}
    >
      <span style={share === null ? undefined : { width: `${share * 100}%` }} />
    </div>
  );
};
