import { LONG_CLIP_SECONDS, momentStepSeconds } from '../../../film/model/moment-policy.ts';
import type { PoolClip } from './clips.ts';

/** Where the tiles of a pool lie: only those near the visible part are drawn. */

const LEAST_WIDTH = 155;
const GAP = 6;

export interface GridLayout {
  columns: number;
  /** From one tile's left edge to the next one's. */
  stepX: number;
  stepY: number;
  /** Whole pixels: tiles that stay must not move by a fraction, or all are painted anew. */
  tileHeight: number;
}

export const layOut = (width: number): GridLayout => {
  const columns = Math.max(1, Math.floor((width + GAP) / (LEAST_WIDTH + GAP)));
  const tileWidth = (width - GAP * (columns - 1)) / columns;
  const tileHeight = Math.round((tileWidth * 9) / 16);
  return { columns, stepX: tileWidth + GAP, stepY: tileHeight + GAP, tileHeight };
};

/** A clip's card, followed by its open moments. */
export interface GridEntry {
  clip: PoolClip;
  /** In the whole list. */
  index: number;
  /** The card's place in the grid. */
  at: number;
  /** Places that the clip takes. */
  size: number;
}

export const isLongClip = ({ duration }: PoolClip): boolean => duration >= LONG_CLIP_SECONDS;

/** Where the tiles of a long clip start; the last second gives none. */
export const momentStarts = ({ duration }: PoolClip): number[] => {
  const step = momentStepSeconds(duration);
  return Array.from({ length: Math.ceil((duration - 1) / step) }, (_, index) => index * step);
};

export const gridEntries = (
  clips: PoolClip[],
  openClips: ReadonlySet<number>,
  /** Null shows all; so does what would show none. */
  isWanted: ((clip: PoolClip) => boolean) | null,
): GridEntry[] => {
  const isShown = isWanted && clips.some(isWanted) ? isWanted : () => true;
  const entries: GridEntry[] = [];
  let at = 0;
  for (const [index, clip] of clips.entries()) {
    if (!isShown(clip)) continue;
    const isOpen = openClips.has(clip.id) && isLongClip(clip);
    // One more for the tile that closes them.
    const size = isOpen ? 2 + momentStarts(clip).length : 1;
    entries.push({ clip, index, at, size });
    at += size;
  }
  return entries;
};

export const placesOf = (entries: GridEntry[]): number => {
  const last = entries.at(-1);
  return last ? last.at + last.size : 0;
};

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** The clips whose cards a box touches; it is measured from the grid's corner. */
export const clipsInBox = (entries: GridEntry[], layout: GridLayout, box: Box): Set<number> => {
  const { columns, stepX, stepY } = layout;
  const touched = entries.filter(({ at }) => {
    const left = (at % columns) * stepX;
    const top = Math.floor(at / columns) * stepY;
    return (
      box.left < left + stepX - GAP &&
      box.right > left &&
      box.top < top + stepY - GAP &&
      box.bottom > top
    );
  });
  return new Set(touched.map(({ clip }) => clip.id));
};
