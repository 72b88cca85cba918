import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { nextRows, type Rows } from './model/rows.ts';
import { layOutTiles, type TileLayout, type TileShape } from './model/tile-layout.ts';

/** Tiles beyond the window that are drawn, so that their posters are there when they come into it. */
const NEAR_PX = 600;
/** So many new tiles are drawn at once; more would hold up the page. */
const TILES_AT_ONCE = 16;

export type NearRows = TileLayout & Rows;

const approach = (known: NearRows, grid: HTMLElement, shape: TileShape, count: number) => {
  const { top, width } = grid.getBoundingClientRect();
  if (width === 0) return known;
  const layout = layOutTiles(shape, width);
  const { columns, stepX, stepY } = layout;
  const last = Math.ceil(count / columns);
  const rowsIn = (from: number, to: number): Rows => {
    const first = Math.min(last, Math.max(0, Math.floor((from - top) / stepY)));
    return { first, end: Math.max(first, Math.min(last, Math.ceil((to - top) / stepY))) };
  };
  const { innerHeight } = grid.ownerDocument.defaultView as Window;
  const sight = rowsIn(0, innerHeight);
  const wanted = rowsIn(-NEAR_PX, innerHeight + NEAR_PX);
  const most = Math.max(1, Math.floor(TILES_AT_ONCE / columns));
  const { first, end } = nextRows(known, wanted, sight, most);
  const isSame = first === known.first && end === known.end && stepX === known.stepX;
  return isSame ? known : { ...layout, first, end };
};

/** The rows of a grid of `count` tiles that are in sight or near it, whatever it is that scrolls. */
export const useNearRows = (
  grid: RefObject<HTMLElement | null>,
  shape: TileShape,
  count: number,
): NearRows => {
  const [rows, setRows] = useState<NearRows>(() => ({
    ...layOutTiles(shape, 0),
    first: 0,
    end: 0,
  }));
  const look = useRef(() => {});
  const isDrawn = useRef(false);
  useLayoutEffect(() => {
    const element = grid.current;
    if (!element) return;
    const page = element.ownerDocument;
    // The grid may be drawn into another window than this code runs in.
    const view = page.defaultView as Window & typeof globalThis;
    let frame = 0;
    const lookNow = () => {
      frame = 0;
      setRows((known) => approach(known, element, shape, count));
    };
    // A frame may bring several events, and gets no more than one portion of new tiles.
    const lookSoon = () => {
      frame ||= requestAnimationFrame(lookNow);
    };
    look.current = lookSoon;
    if (isDrawn.current) lookNow();
    else {
      // The page comes first, with the grid's height, and its tiles in the next frame.
      const { width } = element.getBoundingClientRect();
      setRows((known) => ({ ...known, ...layOutTiles(shape, width) }));
      lookSoon();
    }
    isDrawn.current = true;
    const observer = new view.ResizeObserver(lookSoon);
    // Nobody scrolls when something above the grid is folded: only what holds both gets shorter.
    for (let part: Element | null = element; part; part = part.parentElement)
      observer.observe(part);
    // Scrolling does not bubble: whichever element does it is heard on the way down.
    const listening = { capture: true, passive: true };
    page.addEventListener('scroll', lookSoon, listening);
    view.addEventListener('resize', lookSoon);
    return () => {
      cancelAnimationFrame(frame);
      observer.disconnect();
      page.removeEventListener('scroll', lookSoon, listening);
      view.removeEventListener('resize', lookSoon);
    };
  }, [grid, shape, count]);
  // What is drawn may not be all that is near yet.
  useLayoutEffect(() => {
    if (rows.end > rows.first) look.current();
  }, [rows]);
  return rows;
};
