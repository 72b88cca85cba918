import type { Place } from '../../shared/place.ts';

const HEAD = 4.5;

/** A line with an arrow head, from what is open to what it holds. */
export const Link = ({ from, to }: { from: Place; to: Place }) => {
  const bend = from.x === to.x ? 0 : (to.y - from.y) * 0.55;
  return (
    <svg className="vel-links" width="1" height="1" aria-hidden="true">
      <path
        d={`M${from.x} ${from.y}C${from.x} ${from.y + bend} ${to.x} ${to.y - bend} ${to.x} ${to.y}m${-HEAD} ${-HEAD}l${HEAD} ${HEAD} ${HEAD} ${-HEAD}`}
      />
    </svg>
  );
};
