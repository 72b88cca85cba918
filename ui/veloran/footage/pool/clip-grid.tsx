import { useMemo, useRef } from 'react';
import type { QualityReview } from '../../../../common/films/footage-scan.ts';
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import { softenColor } from '../../../kit/soften-color.ts';
import { ClipMomentTiles } from './clip-moment-tiles.tsx';
import { useClips, usePalette, usePool, usePoolState } from './context.ts';
import { type GridEntry, gridEntries, placesOf } from './grid-layout.ts';
import { useNearRows } from './near-rows.ts';
import { PoolClipCard } from './pool-clip-card.tsx';
import { memberOf } from './sections.ts';

/** The cards of all clips, of which only those in sight or near it are drawn. */
export const ClipGrid = ({ qualityReview }: { qualityReview?: QualityReview | null }) => {
  const pool = usePool();
  const clips = useClips();
  const palette = usePalette();
  const { selected, offline, openClips, taggedOnly } = usePoolState((state) => state);
  const grid = useRef<HTMLDivElement>(null);
  const entries = useMemo(
    () => gridEntries(clips, openClips, taggedOnly ? memberOf(palette) : null),
    [clips, openClips, taggedOnly, palette],
  );
  const colors = new Map(
    palette.map(({ id, color }) => [normalizeSectionId(id), softenColor(color)]),
  );

  const places = placesOf(entries);
  const { columns, tileHeight, stepY, first, end } = useNearRows(grid, places);
  const rows = Math.ceil(places / columns);
  const [from, to] = [first * columns, Math.min(places, end * columns)];

  const draw = ({ clip, index, at, size }: GridEntry) => [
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
    <div
      ref={grid}
      className="mp-footage-grid"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the keys for its cards
      tabIndex={0}
      style={{
        gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
        gridAutoRows: tileHeight,
        paddingTop: Math.min(first, rows) * stepY,
        paddingBottom: Math.max(0, rows - end) * stepY,
      }}
    >
      {entries.filter(({ at, size }) => at < to && at + size > from).flatMap(draw)}
    </div>
  );
};
