/*
 * Builds labelled text and number inputs that show their error below them. `useField` makes the id
 * and the attributes that tie an input to its label and error, and `Labelled` draws those two
 * around it. The number field also keeps the raw text while it is edited, apart from the number
 * its parent holds.
 */
import type { ComponentProps, InputHTMLAttributes, ReactNode } from 'react';
import { useId, useState } from 'react';

interface Shared {
  label: ReactNode;
  size?: 'medium' | 'large';
  /** What is wrong with the value, and what to do. */
  error?: string;
}

/**
 * The fields set these themselves, so callers may not pass them.
 */
type OwnedByShared = 'size' | 'id' | 'className';

/**
 * The error's id is derived here and again in `Labelled`; both must build it the same way, or
 * `aria-describedby` points at nothing.
 */
const useField = ({ size, error }: Pick<Shared, 'size' | 'error'>) => {
  const id = useId();
  return {
    id,
    className: 'ui-input',
    'data-size': size,
    'aria-invalid': error ? true : undefined,
    'aria-describedby': error ? `${id}-error` : undefined,
  };
};

const Labelled = ({
  id,
  label,
  error,
  children,
}: Omit<Shared, 'size'> & { id: string; children: ReactNode }) => (
  <div className="ui-field">
    <label htmlFor={id}>{label}</label>
    {children}
    {error && (
      <p id={`${id}-error`} className="ui-error" role="alert">
        {error}
      </p>
    )}
  </div>
);

type TextFieldProps = Shared & Omit<ComponentProps<'input'>, OwnedByShared>;

export const TextField = ({ label, size, error, ...rest }: TextFieldProps) => {
  const field = useField({ size, error });
  return (
    <Labelled id={field.id} label={label} error={error}>
      <input type="text" {...rest} {...field} />
    </Labelled>
  );
};

type NumberFieldProps = Shared &
  Omit<InputHTMLAttributes<HTMLInputElement>, OwnedByShared | 'type' | 'value' | 'onChange'> & {
    value: number;
    min?: number;
    max?: number;
    /** Told when a number within the bounds has been typed. */
    onChange: (value: number) => void;
  };

export const NumberField = ({
  label,
  size,
  error,
  value,
  min = Number.NEGATIVE_INFINITY,
  max = Number.POSITIVE_INFINITY,
  onChange,
  ...rest
}: NumberFieldProps) => {
  const field = useField({ size, error });
  // Half a number, as while "12" becomes "8", stays on screen until the field is left.
  const [typed, setTyped] = useState<string | null>(null);
  // With bounds of 5 and 20, going from "12" over "1" to "18" reports only 18; the 1 stays on
  // screen but is not told. Empty text is made NaN, which fails both comparisons, because
  // `Number('')` would be 0 and could pass as typed.
  const type = (text: string) => {
    setTyped(text);
    const number = text.trim() === '' ? Number.NaN : Number(text);
    if (number >= min && number <= max) onChange(number);
  };
  return (
    <Labelled id={field.id} label={label} error={error}>
      <input
        {...rest}
        {...field}
        type="number"
        min={Number.isFinite(min) ? min : undefined}
        max={Number.isFinite(max) ? max : undefined}
        value={typed ?? value}
        onChange={(event) => type(event.target.value)}
        onBlur={(event) => {
          // From here the parent's `value` shows again, so text that was never reported
          // disappears. The caller's own `onBlur` is called by hand because this handler stands
          // after the spread and replaces it.
          setTyped(null);
          rest.onBlur?.(event);
        }}
      />
    </Labelled>
  );
};
