import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { layOutTiles, tileTop } from '../../media/tiles/model/tile-layout.ts';
import { STORAGE_TILES, spaceAround } from '../model/storage/grid.ts';
import type { ShownStorage } from '../model/storage/shown.ts';
import type { StorageState } from './panel-state.ts';

const PADDING = 12;
const HEADING = 28;

/** Of a scrolled area, and of what it holds. */
const useSize = (area: RefObject<HTMLElement | null>) => {
  const [size, setSize] = useState({ height: 0, inner: 0 });
  useLayoutEffect(() => {
    const element = area.current as HTMLElement;
    // The observer tells the first size too, in a task after that in which the panel appeared.
    const { ResizeObserver: Observer } = element.ownerDocument.defaultView as typeof globalThis &
      Window;
    const observer = new Observer(() =>
      setSize({
        height: element.clientHeight,
        inner: element.lastElementChild?.clientWidth ?? 0,
      }),
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [area]);
  return size;
};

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

/** Scrolls to the card that is sought; the answer is the blank space around all cards. */
export const useCardPlaces = (
  area: RefObject<HTMLElement | null>,
  { items, hasClips, current }: ShownStorage,
  { sought, look }: Pick<StorageState, 'sought' | 'look'>,
): { above: number; below: number } => {
  const size = useSize(area);
  const layout = layOutTiles(STORAGE_TILES, size.inner);
  const place = sought ? items.findIndex(({ id }) => id === sought.id) : -1;
  const height = size.height - HEADING - 2 * PADDING;
  const space =
    sought?.centred && place >= 0
      ? spaceAround(layout, items.length, { place, height })
      : { above: 0, below: 0 };
  const { showsUsed, onlyFiles } = look;
  useKeptPlace(area, [hasClips, current?.id, showsUsed, ...(onlyFiles ?? [])].join());

  // Once for each clip that is sought, as soon as the panel has its size.
  const found = useRef<typeof sought>(null);
  useLayoutEffect(() => {
    if (found.current === sought || size.inner <= 0) return;
    found.current = sought;
    if (!sought || place < 0) return;
    const element = area.current as HTMLElement;
    const top = PADDING + HEADING + space.above + tileTop(layout, place);
    const bottom = top + layout.tileHeight;
    if (sought.centred) element.scrollTop = (top + bottom - element.clientHeight) / 2;
    else if (top < element.scrollTop) element.scrollTop = top - PADDING;
    else if (bottom > element.scrollTop + element.clientHeight)
      element.scrollTop = bottom + PADDING - element.clientHeight;
  });
  return space;
};
