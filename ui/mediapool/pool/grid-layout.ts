/*
 * Tells the grid how many tiles each clip takes, from which clips are open and whether only tagged
 * ones show.
 */
import type { MediaPoolClip } from '../../../common/projects/media-pool-project.ts';
import { shownAmong, type TileEntry, tileEntries } from '../../media/tiles/model/tile-layout.ts';
import { hasMoments, momentStarts } from '../model/moments.ts';
import { hasTag } from '../model/tagging.ts';
import type { PoolView } from './pool.ts';

/** Each clip's card, followed by the tile that closes its open moments, and these. */
export const gridEntries = (
  clips: MediaPoolClip[],
  { openClips, taggedOnly }: Pick<PoolView, 'openClips' | 'taggedOnly'>,
): TileEntry<MediaPoolClip>[] => {
  const isShown = shownAmong(clips, taggedOnly ? hasTag : null);
  return tileEntries(clips, (clip) => {
    if (!isShown(clip)) return 0;
    // An open clip with 3 moment starts takes 5 tiles: card, closing tile and moments. A closed
    // one takes 1.
    return openClips.has(clip.id) && hasMoments(clip) ? 2 + momentStarts(clip).length : 1;
  });
};
