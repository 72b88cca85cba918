import type { ButtonHTMLAttributes, CSSProperties, ReactNode } from 'react';
import { footageCardStyles as styles } from './footage-styles.ts';

type Props = Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'color' | 'style'> & {
  /** The section's own colour. */
  color: string;
  count?: number;
  active?: boolean;
  children: ReactNode;
};

/** One section of the day in a palette, with how many clips it has. */
export const Chip = ({
  color,
  count,
  active = false,
  className = '',
  children,
  ...rest
}: Props) => (
  <button
    type="button"
    className={`${styles.chip} ${className}`}
    aria-pressed={active}
    style={{ '--tag': color } as CSSProperties}
    {...rest}
  >
    <i className={styles.chipDot} />
    <span className={styles.chipName}>{children}</span>
    {count !== undefined && <small className={styles.chipCount}>{count}</small>}
  </button>
);
