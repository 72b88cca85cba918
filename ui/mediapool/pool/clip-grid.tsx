/*
 * Lays out the pool's clips and their moments as tiles, and selects clips by a band drawn from
 * empty space. Clips and sections come from the film, while selection, open clips, filter and drag
 * come from the pool's view. From these each card gets plain values of its own, so that a memoized
 * card is skipped when nothing about it changed.
 */
import { type PointerEvent, useEffect, useMemo, useRef } from 'react';
import { softenColor } from '../../kit/soften-color.ts';
import { followBand, scrollAreaOf, sightOf } from '../../media/tiles/band.ts';
import { ClipTiles } from '../../media/tiles/clip-tiles.tsx';
import { clipsInBox } from '../../media/tiles/model/tile-layout.ts';
import { followTileKeys } from '../../media/tiles/tile-keys.ts';
import { MediaPoolClipCard } from './clip-card.tsx';
import { useMediaPoolFilm, usePool, usePoolView } from './context.ts';
import { gridEntries } from './grid-layout.ts';
import { MediaPoolMomentTiles } from './moment-tiles.tsx';

/** Near an edge the clips scroll, the faster the deeper the pointer is in it. */
const EDGE_PX = 70;
const FASTEST_PX = 28;
/**
 * Keeps the scrolling noticeable at the very start of the edge.
 */
const SLOWEST_PX = 2;

/**
 * One shared empty set serves every clearing of the selection.
 */
const NONE: ReadonlySet<number> = new Set();

/** The cards of all clips, of which only those in sight or near it are drawn. */
export const MediaPoolGrid = () => {
  const pool = usePool();
  const grid = useRef<HTMLDivElement>(null);
  const clips = useMediaPoolFilm(({ mpClips }) => mpClips);
  const sections = useMediaPoolFilm(({ mpSections }) => mpSections);
  const view = usePoolView((state) => state);
  const { selected, offline, openClips, taggedOnly, drag } = view;
  // Depends on three parts of the view and film, so selecting or dragging does not lay out the
  // entries again.
  const entries = useMemo(
    () => gridEntries(clips, { openClips, taggedOnly }),
    [clips, openClips, taggedOnly],
  );
  const colors = new Map(sections.map(({ id, color }) => [id, softenColor(color)]));

  // The grid is passed as a function, so that the element is looked up when needed. What
  // followTileKeys returns becomes the effect's cleanup.
  useEffect(() => followTileKeys(() => grid.current, pool.shownFile), [pool]);

  const press = (event: PointerEvent<HTMLElement>) => {
    const tiles = grid.current;
    const target = event.target as Element;
    // Presses on a card belong to its click and drag, so only the main button on empty space
    // starts a band.
    if (!tiles || event.button !== 0 || target.closest('.mp-card')) return;
    // Clears at once, so a plain click on empty space deselects without any band.
    pool.select(NONE);
    // If no scrolling area is found around the tiles, the page itself scrolls.
    const area = scrollAreaOf(tiles) ?? document.documentElement;
    const { width } = tiles.getBoundingClientRect();
    const scroll = {
      area,
      edge: EDGE_PX,
      // At a depth of 35 px this gives 14 and at the full 70 px it gives 28; at 1 px the result
      // would be 1, which is raised to 2.
      speed: (depth: number) => Math.max(SLOWEST_PX, Math.ceil((FASTEST_PX * depth) / EDGE_PX)),
    };
    followBand(
      event,
      { tiles, sight: () => sightOf(area), scroll },
      { hold: (box) => pool.select(box ? clipsInBox(entries, width, box) : NONE) },
    );
  };

  return (
    <div className="pool-grid" onPointerDown={press}>
      <ClipTiles
        ref={grid}
        entries={entries}
        card={(clip, { index, open }) => (
          <MediaPoolClipCard
            key={clip.id}
            clip={clip}
            index={index}
            offline={offline.has(clip.id)}
            tagColor={colors.get(clip.tag ?? '')}
            selected={selected.has(clip.id)}
            open={open}
            dragged={drag?.id === clip.id}
            dropSide={drag?.over === clip.id && drag.id !== clip.id ? drag.side : undefined}
            pool={pool}
          />
        )}
        moments={(clip, near) => (
          <MediaPoolMomentTiles key={`${clip.id} moments`} clip={clip} {...near} pool={pool} />
        )}
      />
    </div>
  );
};
