import { type PointerEvent, useEffect, useMemo, useRef } from 'react';
import type { MediaPoolClip } from '../../../common/projects/media-pool-project.ts';
import { softenColor } from '../../kit/soften-color.ts';
import { followBand, scrollAreaOf, sightOf } from '../../media/tiles/band.ts';
import { layOutTiles, type TileEntry, tilesOf } from '../../media/tiles/model/tile-layout.ts';
import { TileGrid } from '../../media/tiles/tile-grid.tsx';
import { followTileKeys } from '../../media/tiles/tile-keys.ts';
import { clipsInBox, POOL_TILES } from '../../veloran/footage/pool/grid-layout.ts';
import { MediaPoolClipCard } from './clip-card.tsx';
import { useMediaPoolFilm, usePool, usePoolView } from './context.ts';
import { gridEntries } from './grid-layout.ts';
import { MediaPoolMomentTiles } from './moment-tiles.tsx';

/** Near an edge the clips scroll, the faster the deeper the pointer is in it. */
const EDGE_PX = 70;
const FASTEST_PX = 28;
const SLOWEST_PX = 2;

const NONE: ReadonlySet<number> = new Set();

/** The cards of all clips, of which only those in sight or near it are drawn. */
export const MediaPoolGrid = () => {
  const pool = usePool();
  const grid = useRef<HTMLDivElement>(null);
  const clips = useMediaPoolFilm(({ mpClips }) => mpClips);
  const sections = useMediaPoolFilm(({ mpSections }) => mpSections);
  const view = usePoolView((state) => state);
  const { selected, offline, openClips, taggedOnly, drag } = view;
  const entries = useMemo(
    () => gridEntries(clips, { openClips, taggedOnly }),
    [clips, openClips, taggedOnly],
  );
  const colors = new Map(sections.map(({ id, color }) => [id, softenColor(color)]));

  useEffect(() => followTileKeys(() => grid.current, pool.shownFile), [pool]);

  const draw =
    (from: number, to: number) =>
    ({ item: clip, index, at, size }: TileEntry<MediaPoolClip>) => [
      at >= from && (
        <MediaPoolClipCard
          key={clip.id}
          clip={clip}
          index={index}
          offline={offline.has(clip.id)}
          tagColor={colors.get(clip.tag ?? '')}
          selected={selected.has(clip.id)}
          open={size > 1}
          dragged={drag?.id === clip.id}
          dropSide={drag?.over === clip.id && drag.id !== clip.id ? drag.side : undefined}
          pool={pool}
        />
      ),
      size > 1 && (
        <MediaPoolMomentTiles
          key={`${clip.id} moments`}
          clip={clip}
          from={Math.max(0, from - at - 1)}
          to={Math.min(size, to - at) - 1}
          pool={pool}
        />
      ),
    ];

  const press = (event: PointerEvent<HTMLElement>) => {
    const tiles = grid.current;
    const target = event.target as Element;
    if (!tiles || event.button !== 0 || target.closest('.mp-card')) return;
    pool.select(NONE);
    const area = scrollAreaOf(tiles) ?? document.documentElement;
    const layout = layOutTiles(POOL_TILES, tiles.getBoundingClientRect().width);
    const scroll = {
      area,
      edge: EDGE_PX,
      speed: (depth: number) => Math.max(SLOWEST_PX, Math.ceil((FASTEST_PX * depth) / EDGE_PX)),
    };
    followBand(
      event,
      { tiles, sight: () => sightOf(area), scroll },
      { hold: (box) => pool.select(box ? clipsInBox(entries, layout, box) : NONE) },
    );
  };

  return (
    <div className="pool-grid" onPointerDown={press}>
      <TileGrid
        ref={grid}
        className="mp-footage-grid"
        shape={POOL_TILES}
        count={tilesOf(entries)}
        // It takes the keys for its cards.
        tabIndex={0}
      >
        {(from, to) =>
          entries.filter(({ at, size }) => at < to && at + size > from).flatMap(draw(from, to))
        }
      </TileGrid>
    </div>
  );
};
