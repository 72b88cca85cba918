/*
 * Turns the pool's clips into grid entries and hands them to `ClipTiles` with two render
 * functions, one for a clip's card and one for its moment tiles. Clips, palette and selection come
 * from the pool's stores, so a change in one of them draws the grid anew, while clicks go back
 * through `pool`.
 */
import { useMemo } from 'react';
import type { QualityReview } from '../../../../common/films/footage-scan.ts';
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import { softenColor } from '../../../kit/soften-color.ts';
import { ClipTiles } from '../../../media/tiles/clip-tiles.tsx';
import { ClipMomentTiles } from './clip-moment-tiles.tsx';
import { useClips, usePalette, usePool, usePoolState } from './context.ts';
import { CAMERA_TILES, gridEntries } from './grid-layout.ts';
import { PoolClipCard } from './pool-clip-card.tsx';
import { memberOf } from './sections.ts';

interface Props {
  qualityReview?: QualityReview | null;
  /** Of one camera's files. */
  compact?: boolean;
  takesWhole?: boolean;
}

/** The cards of all clips, of which only those in sight or near it are drawn. */
export const ClipGrid = ({ qualityReview, compact = false, takesWhole = false }: Props) => {
  const pool = usePool();
  const clips = useClips();
  const palette = usePalette();
  // Takes the whole state, so any change of it renders this component; the memo below keeps the
  // entries from being rebuilt for a mere selection.
  const { selected, offline, openClips, taggedOnly } = usePoolState((state) => state);
  const entries = useMemo(
    () => gridEntries(clips, openClips, taggedOnly ? memberOf(palette) : null),
    [clips, openClips, taggedOnly, palette],
  );
  // Keys are normalized here and again at the lookup, so a tag written differently from its
  // section's id still gets the colour. A tag without a section gets none.
  const colors = new Map(
    palette.map(({ id, color }) => [normalizeSectionId(id), softenColor(color)]),
  );

  return (
    <ClipTiles
      entries={entries}
      shape={compact ? CAMERA_TILES : undefined}
      card={(clip, { index, open }) => (
        <PoolClipCard
          key={clip.id}
          clip={clip}
          index={index}
          offline={offline.has(clip.id)}
          tagColor={clip.tag ? colors.get(normalizeSectionId(clip.tag)) : undefined}
          selected={selected.has(clip.id)}
          open={open}
          takesWhole={takesWhole}
          pool={pool}
        />
      )}
      moments={(clip, near) => (
        <ClipMomentTiles
          key={`${clip.id} moments`}
          clip={clip}
          {...near}
          qualityReview={qualityReview}
          pool={pool}
        />
      )}
    />
  );
};
