import './footage-strip.css';
import type { CSSProperties } from 'react';

interface Props {
  /** Addresses of posters, in the order of the day. */
  pictures: string[];
  /** How much of it is lit, from 0 to 1. */
  lit?: number;
}

/** The day in slices, one poster each. It decorates: what it shows stands beside it in words. */
export const FootageStrip = ({ pictures, lit = 1 }: Props) => {
  if (pictures.length === 0) return null;
  return (
    <div
      className="footage-strip"
      aria-hidden="true"
      style={{ '--lit': `${lit * 100}%` } as CSSProperties}
    >
      {pictures.map((picture) => (
        <i key={picture} style={{ backgroundImage: `url(${JSON.stringify(picture)})` }} />
      ))}
    </div>
  );
};
