import { LONG_CLIP_SECONDS, momentStepSeconds } from '../../../film/model/moment-policy.ts';
import {
  type Box,
  type TileEntry,
  type TileLayout,
  type TileShape,
  tileEntries,
  tilesInBox,
  tilesOf,
} from '../../../media/tiles/model/tile-layout.ts';
import type { PoolClip } from './clips.ts';

export const POOL_TILES: TileShape = { least: 155, gap: 6, aspect: 9 / 16 };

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
  /** Null shows all; so does what would show none. */
  isWanted: ((clip: PoolClip) => boolean) | null,
): TileEntry<PoolClip>[] => {
  const isShown = isWanted && clips.some(isWanted) ? isWanted : () => true;
  return tileEntries(clips, (clip) => {
    if (!isShown(clip)) return 0;
    return openClips.has(clip.id) && isLongClip(clip) ? 2 + momentStarts(clip).length : 1;
  });
};

/** The clips whose cards a box touches. */
export const clipsInBox = <Clip extends Pick<PoolClip, 'id'>>(
  entries: TileEntry<Clip>[],
  layout: TileLayout,
  box: Box,
): Set<number> => {
  const touched = new Set(tilesInBox(layout, tilesOf(entries), box));
  return new Set(entries.flatMap(({ at, item }) => (touched.has(at) ? item.id : [])));
};
