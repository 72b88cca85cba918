import { type RefObject, useLayoutEffect, useState } from 'react';
import { type GridLayout, layOut } from './grid-layout.ts';

/** Rows beyond the window that are drawn, so that their posters are there when they come into it. */
const NEAR_PX = 600;

export interface NearRows extends GridLayout {
  first: number;
  /** The row after the last. */
  end: number;
}

const measure = (grid: HTMLElement): NearRows | null => {
  const { top, width } = grid.getBoundingClientRect();
  if (width === 0) return null;
  const layout = layOut(width);
  const rowAt = (y: number) => Math.max(0, Math.floor((y - top) / layout.stepY));
  return { ...layout, first: rowAt(-NEAR_PX), end: rowAt(window.innerHeight + NEAR_PX) + 1 };
};

const isSame = (one: NearRows | null, other: NearRows): boolean =>
  one !== null &&
  one.first === other.first &&
  one.end === other.end &&
  one.columns === other.columns &&
  one.stepX === other.stepX;

/** The rows of a grid that are in sight or near it, whatever it is that scrolls. */
export const useNearRows = (grid: RefObject<HTMLElement | null>): NearRows | null => {
  const [rows, setRows] = useState<NearRows | null>(null);
  useLayoutEffect(() => {
    const element = grid.current;
    if (!element) return;
    const look = () => {
      const near = measure(element);
      if (near) setRows((known) => (isSame(known, near) ? known : near));
    };
    look();
    const observer = new ResizeObserver(look);
    observer.observe(element);
    // Scrolling does not bubble: whichever element does it is heard on the way down.
    const listening = { capture: true, passive: true };
    document.addEventListener('scroll', look, listening);
    window.addEventListener('resize', look);
    return () => {
      observer.disconnect();
      document.removeEventListener('scroll', look, listening);
      window.removeEventListener('resize', look);
    };
  }, [grid]);
  return rows;
};
