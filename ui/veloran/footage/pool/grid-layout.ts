import { LONG_CLIP_SECONDS, momentStepSeconds } from '../../../film/model/moment-policy.ts';
import {
  CLIP_TILES,
  shownAmong,
  type TileEntry,
  type TileShape,
  tileEntries,
} from '../../../media/tiles/model/tile-layout.ts';
import type { PoolClip } from './clips.ts';

/** For the few files of a camera, which one row holds. */
export const CAMERA_TILES: TileShape = {
  ...CLIP_TILES,
  columns: (width) =>
    Math.min(5, Math.floor((width + CLIP_TILES.gap) / (CLIP_TILES.least + CLIP_TILES.gap))),
};

export const isLongClip = ({ duration }: PoolClip): boolean => duration >= LONG_CLIP_SECONDS;

/** Where the tiles of a long clip start; the last second gives none. */
export const momentStarts = ({ duration }: PoolClip): number[] => {
  const step = momentStepSeconds(duration);
  return Array.from({ length: Math.ceil((duration - 1) / step) }, (_, index) => index * step);
};

/** Each clip's card, followed by its open moments and the tile that closes them. */
export const gridEntries = (
  clips: PoolClip[],
  openClips: ReadonlySet<number>,
  isWanted: ((clip: PoolClip) => boolean) | null,
): TileEntry<PoolClip>[] => {
  const isShown = shownAmong(clips, isWanted);
  return tileEntries(clips, (clip) => {
    if (!isShown(clip)) return 0;
    return openClips.has(clip.id) && isLongClip(clip) ? 2 + momentStarts(clip).length : 1;
  });
};
