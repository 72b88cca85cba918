import './moment-tile.css';
import { ChevronDown } from 'lucide-react';
import type { ButtonHTMLAttributes } from 'react';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { PosterTile } from '../posters/poster-tile.tsx';
import { ScrubPreview, usePointer } from './scrub-preview.tsx';

interface Props extends ButtonHTMLAttributes<HTMLButtonElement> {
  clip: { id: number; path: string; duration: number };
  /** Where the moment begins, and how long it is. */
  second: number;
  length: number;
  marked: boolean;
  /** Milliseconds that the tile waits to appear; without them it is there at once. */
  delay?: number;
  /** Gets the clip's path while the pointer is on the tile, then null. */
  onHover(path: string | null): void;
}

/** A stretch of a long clip, to be marked by itself. */
export const MomentTile = (props: Props) => {
  const { clip, second, length, marked, delay, onHover, ...rest } = props;
  const { pointerX, isOver, onPointerMove, onPointerLeave } = usePointer();
  const { id, path, duration } = clip;
  return (
    <button
      type="button"
      className={`mp-moment ${marked ? 'is-marked' : ''}`}
      data-new={delay !== undefined}
      style={delay === undefined ? undefined : { animationDelay: `${delay}ms` }}
      title={marked ? 'Unmark this moment' : 'Mark this moment'}
      aria-pressed={marked}
      {...rest}
      onPointerEnter={() => onHover(path)}
      onPointerMove={onPointerMove}
      onPointerLeave={() => {
        onPointerLeave();
        onHover(null);
      }}
    >
      <PosterTile path={path} clipId={`${id}@${second}`} at={second + 1} lazy />
      {isOver && <ScrubPreview {...{ path, duration, pointerX, length }} start={second} />}
      <span>{formatMinutesSeconds(second)}</span>
      {marked && <i>★</i>}
    </button>
  );
};

/** Stands before the moments of a clip. */
export const CloseMomentsTile = ({ name, onClose }: { name: string; onClose(): void }) => (
  <button type="button" className="mp-moment-close" onClick={onClose}>
    <span>
      <ChevronDown aria-hidden="true" /> close
    </span>
    <small>{name}</small>
  </button>
);
