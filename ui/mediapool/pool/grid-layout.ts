import type { MediaPoolClip } from '../../../common/projects/media-pool-project.ts';
import { type TileEntry, tileEntries } from '../../media/tiles/model/tile-layout.ts';
import { hasMoments, momentStarts } from '../model/moments.ts';
import type { PoolView } from './pool.ts';

/** Each clip's card, followed by the tile that closes its open moments, and these. */
export const gridEntries = (
  clips: MediaPoolClip[],
  { openClips, taggedOnly }: Pick<PoolView, 'openClips' | 'taggedOnly'>,
): TileEntry<MediaPoolClip>[] => {
  const isFiltered = taggedOnly && clips.some(({ tag }) => tag);
  return tileEntries(clips, (clip) => {
    if (isFiltered && !clip.tag) return 0;
    return openClips.has(clip.id) && hasMoments(clip) ? 2 + momentStarts(clip).length : 1;
  });
};
