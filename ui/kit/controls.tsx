import type { ButtonHTMLAttributes, InputHTMLAttributes, ReactNode } from 'react';
import { useId } from 'react';

type ButtonProps = ButtonHTMLAttributes<HTMLButtonElement> & {
  kind?: 'plain' | 'primary' | 'quiet' | 'danger';
  size?: 'small' | 'medium' | 'large';
};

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
  /** Its tooltip and its name for assistive technology. */
  label: string;
  size?: 'small' | 'medium';
};

export const IconButton = ({ label, size, className = '', ...rest }: IconButtonProps) => (
  <button
    type="button"
    className={`ui-icon-button ${className}`}
    data-size={size}
    title={label}
    aria-label={label}
    {...rest}
  />
);

type FieldProps = Omit<InputHTMLAttributes<HTMLInputElement>, 'size'> & {
  label: ReactNode;
  size?: 'medium' | 'large';
  error?: string;
};

export const Field = ({ label, size, error, ...rest }: FieldProps) => {
  const id = useId();
  return (
    <div className="ui-field">
      <label htmlFor={id}>{label}</label>
      <input
        id={id}
        className="ui-input"
        data-size={size}
        aria-invalid={error ? true : undefined}
        aria-describedby={error ? `${id}-error` : undefined}
        {...rest}
      />
      {error && (
        <p id={`${id}-error`} className="ui-error" role="alert">
          {error}
        </p>
      )}
    </div>
  );
};

export const Spinner = ({ label = 'Working' }: { label?: string }) => (
  <span className="ui-spinner" role="progressbar" aria-label={label} />
);

/** A bar from 0 to 1. */
export const Progress = ({ value, label }: { value: number; label: string }) => (
  <div
    className="ui-progress"
    role="progressbar"
    aria-label={label}
    aria-valuemin={0}
    aria-valuemax={100}
    aria-valuenow={Math.round(value * 100)}
  >
    <span style={{ width: `${value * 100}%` }} />
  </div>
);
