import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { type GridLayout, layOut } from './grid-layout.ts';

/** From the first row to the one after the last. */
export interface Rows {
  first: number;
  end: number;
}

/** Tiles beyond the window that are drawn, so that their posters are there when they come into it. */
const NEAR_PX = 600;
/** So many new tiles are drawn at once; more would hold up the page. */
const TILES_AT_ONCE = 16;

/**
 * The rows to draw next on the way from those drawn to those wanted: what is in sight comes first,
 * and no more than `most` rows are new.
 */
export const nextRows = (drawn: Rows, wanted: Rows, sight: Rows, most: number): Rows => {
  let first = Math.max(drawn.first, wanted.first);
  let end = Math.min(drawn.end, wanted.end);
  if (first >= end) first = end = sight.first;
  let left = most;
  const reach = (limit: Rows) => {
    const down = Math.min(left, Math.max(0, limit.end - end));
    end += down;
    const up = Math.min(left - down, Math.max(0, first - limit.first));
    first -= up;
    left -= down + up;
  };
  reach(sight);
  reach(wanted);
  return { first, end };
};

export type NearRows = GridLayout & Rows;

const NOTHING_NEAR: NearRows = { ...layOut(0), first: 0, end: 0 };

const approach = (known: NearRows, grid: HTMLElement, count: number): NearRows => {
  const { top, width } = grid.getBoundingClientRect();
  if (width === 0) return known;
  const layout = layOut(width);
  const { columns, stepX, stepY } = layout;
  const last = Math.ceil(count / columns);
  const rowsIn = (from: number, to: number): Rows => {
    const first = Math.min(last, Math.max(0, Math.floor((from - top) / stepY)));
    return { first, end: Math.max(first, Math.min(last, Math.ceil((to - top) / stepY))) };
  };
  const sight = rowsIn(0, window.innerHeight);
  const wanted = rowsIn(-NEAR_PX, window.innerHeight + NEAR_PX);
  const most = Math.max(1, Math.floor(TILES_AT_ONCE / columns));
  const { first, end } = nextRows(known, wanted, sight, most);
  const isSame = first === known.first && end === known.end && stepX === known.stepX;
  return isSame ? known : { ...layout, first, end };
};

/** The rows of a grid of `count` tiles that are in sight or near it, whatever it is that scrolls. */
export const useNearRows = (grid: RefObject<HTMLElement | null>, count: number): NearRows => {
  const [rows, setRows] = useState(NOTHING_NEAR);
  const look = useRef(() => {});
  useLayoutEffect(() => {
    const element = grid.current;
    if (!element) return;
    let frame = 0;
    const lookNow = () => {
      frame = 0;
      setRows((known) => approach(known, element, count));
    };
    // A frame may bring several events, and gets no more than one portion of new tiles.
    const lookSoon = () => {
      frame ||= requestAnimationFrame(lookNow);
    };
    look.current = lookSoon;
    lookNow();
    const observer = new ResizeObserver(lookSoon);
    observer.observe(element);
    // Scrolling does not bubble: whichever element does it is heard on the way down.
    const listening = { capture: true, passive: true };
    document.addEventListener('scroll', lookSoon, listening);
    window.addEventListener('resize', lookSoon);
    return () => {
      cancelAnimationFrame(frame);
      observer.disconnect();
      document.removeEventListener('scroll', lookSoon, listening);
      window.removeEventListener('resize', lookSoon);
    };
  }, [grid, count]);
  // What is drawn may not be all that is near yet.
  useLayoutEffect(() => {
    if (rows.end > rows.first) look.current();
  }, [rows]);
  return rows;
};
