/*
 * Draws a switch that keeps no state: a press hands `onChange` the opposite of `on`, and
 * `aria-checked` follows only once the caller passes the new value back in.
 */
import type { ButtonHTMLAttributes } from 'react';
import { footageCardStyles as styles } from './footage-styles.ts';

type Given = 'type' | 'role' | 'onClick' | 'onChange' | 'children';

type Props = Omit<ButtonHTMLAttributes<HTMLButtonElement>, Given> & {
  /** The switch's tooltip, and its name for assistive technology. */
  label: string;
  on: boolean;
  onChange: (on: boolean) => void;
};

export const Toggle = ({ label, on, onChange, className = '', ...rest }: Props) => (
  <button
    title={label}
    aria-label={label}
    {...rest}
    type="button"
    role="switch"
    aria-checked={on}
    className={`${styles.toggle} ${className}`}
    onClick={() => onChange(!on)}
  >
    <i className={styles.knob} />
  </button>
);
