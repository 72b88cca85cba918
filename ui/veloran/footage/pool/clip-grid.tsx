import { useMemo } from 'react';
import type { QualityReview } from '../../../../common/films/footage-scan.ts';
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import { softenColor } from '../../../kit/soften-color.ts';
import { type TileEntry, tilesOf } from '../../../media/tiles/model/tile-layout.ts';
import { TileGrid } from '../../../media/tiles/tile-grid.tsx';
import { ClipMomentTiles } from './clip-moment-tiles.tsx';
import type { PoolClip } from './clips.ts';
import { useClips, usePalette, usePool, usePoolState } from './context.ts';
import { gridEntries, POOL_TILES } from './grid-layout.ts';
import { PoolClipCard } from './pool-clip-card.tsx';
import { memberOf } from './sections.ts';

/** The cards of all clips, of which only those in sight or near it are drawn. */
export const ClipGrid = ({ qualityReview }: { qualityReview?: QualityReview | null }) => {
  const pool = usePool();
  const clips = useClips();
  const palette = usePalette();
  const { selected, offline, openClips, taggedOnly } = usePoolState((state) => state);
  const entries = useMemo(
    () => gridEntries(clips, openClips, taggedOnly ? memberOf(palette) : null),
    [clips, openClips, taggedOnly, palette],
  );
  const colors = new Map(
    palette.map(({ id, color }) => [normalizeSectionId(id), softenColor(color)]),
  );

  const draw =
    (from: number, to: number) =>
    ({ item: clip, index, at, size }: TileEntry<PoolClip>) => [
      at >= from && (
        <PoolClipCard
          key={clip.id}
          clip={clip}
          index={index}
          offline={offline.has(clip.id)}
          tagColor={clip.tag ? colors.get(normalizeSectionId(clip.tag)) : undefined}
          selected={selected.has(clip.id)}
          open={size > 1}
          pool={pool}
        />
      ),
      size > 1 && (
        <ClipMomentTiles
          key={`${clip.id} moments`}
          clip={clip}
          from={Math.max(0, from - at - 1)}
          to={Math.min(size, to - at) - 1}
          qualityReview={qualityReview}
          pool={pool}
        />
      ),
    ];

  return (
    <TileGrid
      className="mp-footage-grid"
      shape={POOL_TILES}
      count={tilesOf(entries)}
      // The grid takes the keys for its cards.
      tabIndex={0}
    >
      {(from, to) =>
        entries.filter(({ at, size }) => at < to && at + size > from).flatMap(draw(from, to))
      }
    </TileGrid>
  );
};
