import './footage-strip.css';
import type { CSSProperties } from 'react';

interface Props {
  /** Addresses of posters, in the order of the day; null for one that is still on its way. */
  pictures: (string | null)[];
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
      {pictures.map((picture, place) => (
        <i
          // biome-ignore lint/suspicious/noArrayIndexKey: a slice is its place in the day
          key={place}
          style={picture ? { backgroundImage: `url(${JSON.stringify(picture)})` } : undefined}
        />
      ))}
    </div>
  );
};
