import { type RefObject, useLayoutEffect, useRef } from 'react';
import {
  cardsWithin,
  cardTop,
  type StorageGrid,
  spaceAround,
  storageColumns,
  storageGrid,
} from '../model/storage/grid.ts';
import type { ShownStorage } from '../model/storage/shown.ts';
import type { StorageState } from './panel-state.ts';
import { AHEAD_PX, useSight } from './use-sight.ts';

const PADDING = 12;
const HEADING = 28;

export interface CardGrid {
  grid: StorageGrid;
  /** Indexes of the cards that are drawn. */
  first: number;
  end: number;
  /** Blank, around all cards. */
  space: { above: number; below: number };
}

/** Each list is where it was left, and a new one at its beginning. */
const useKeptPlace = (area: RefObject<HTMLElement | null>, list: string): void => {
  const tops = useRef(new Map<string, number>());
  useLayoutEffect(() => {
    const element = area.current as HTMLElement;
    const known = tops.current;
    if (known.size > 0) element.scrollTop = known.get(list) ?? 0;
    const note = () => known.set(list, element.scrollTop);
    element.addEventListener('scroll', note, { passive: true });
    return () => element.removeEventListener('scroll', note);
  }, [list, area]);
};

/** Where the cards lie, which of them are drawn, and how far their area is scrolled. */
export const useCardGrid = (
  area: RefObject<HTMLElement | null>,
  { items, hasClips, current }: ShownStorage,
  { sought, look }: Pick<StorageState, 'sought' | 'look'>,
): CardGrid => {
  const sight = useSight(area);
  const grid = storageGrid(storageColumns(sight.width), sight.inner);
  const index = sought ? items.findIndex(({ id }) => id === sought.id) : -1;
  const height = sight.height - HEADING - 2 * PADDING;
  const space =
    sought?.centred && index >= 0
      ? spaceAround(grid, items.length, { index, height })
      : { above: 0, below: 0 };
  const from = sight.top - HEADING - space.above;
  const drawn = cardsWithin(grid, items.length, [
    from - AHEAD_PX,
    from + sight.height + 2 * AHEAD_PX,
  ]);
  const { showsUsed, onlyFiles } = look;
  useKeptPlace(area, [hasClips, current?.id, showsUsed, ...(onlyFiles ?? [])].join());

  // Once for each clip that is sought, as soon as the panel has its size.
  const found = useRef<typeof sought>(null);
  useLayoutEffect(() => {
    if (found.current === sought || sight.inner <= 0) return;
    found.current = sought;
    if (!sought || index < 0) return;
    const element = area.current as HTMLElement;
    const top = PADDING + HEADING + space.above + cardTop(grid, index);
    const bottom = top + grid.height;
    if (sought.centred) element.scrollTop = (top + bottom - element.clientHeight) / 2;
    else if (top < element.scrollTop) element.scrollTop = top - PADDING;
    else if (bottom > element.scrollTop + element.clientHeight)
      element.scrollTop = bottom + PADDING - element.clientHeight;
  });
  return { grid, space, ...drawn };
};
