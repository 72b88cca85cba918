import './footage-strip.css';
import type { CSSProperties } from 'react';

interface Props {
  /** Addresses of posters, in the order of the day; null for one that is still on its way. */
  pictures: (string | null)[];
  /** Seconds that each one stands for, where they differ: it is as wide as it is long. */
  lengths?: number[];
  /** How much of it is lit, from 0 to 1. */
  lit?: number;
}

/** The day in slices, one poster each. It decorates: what it shows stands beside it in words. */
export const FootageStrip = ({ pictures, lengths, lit = 1 }: Props) => {
  if (pictures.length === 0) return null;
  return (
    <div
      className="footage-strip"
      aria-hidden="true"
      data-cut={lengths !== undefined}
      style={{ '--lit': `${lit * 100}%`, '--slices': pictures.length } as CSSProperties}
    >
      {pictures.map((picture, place) => (
        <i
          // biome-ignore lint/suspicious/noArrayIndexKey: a slice is its place in the day
          key={place}
          style={{
            flexGrow: lengths?.[place],
            backgroundImage: picture ? `url(${JSON.stringify(picture)})` : undefined,
          }}
        />
      ))}
    </div>
  );
};
