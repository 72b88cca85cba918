import { type PointerEvent, useRef } from 'react';
import { clamp } from '../shared/clamp.ts';
import { movedTo } from '../shared/moved-to.ts';

/** A shorter way is a click. */
const DRAG_PX = 5;

interface Drag {
  key: string;
  /** Where the pointer was pressed. */
  start: number;
  /** From the item's leading edge to the pointer. */
  grab: number;
  /** The leading edge of the list's first item. */
  base: number;
  /** From one item to the next. */
  pitch: number;
  active: boolean;
}

interface Options {
  /** Of all items, as they lie now. */
  keys: string[];
  /** Pixels between two items. */
  gap: number;
  /** For items side by side; else they lie below each other. */
  across?: boolean;
  /** Puts the items in order while one of them is dragged; with `begins` it is the first time. */
  onMove(keys: string[], begins: boolean): void;
}

/**
 * Items of a list are put in order by hand, and the others make room. The answer gives each item its
 * handlers; `select` is what a click does, and a drag that ends does not.
 */
export const useReordering = ({ keys, gap, across = false, onMove }: Options) => {
  const drag = useRef<Drag | null>(null);
  const placeOf = ({ clientX, clientY }: PointerEvent): number => (across ? clientX : clientY);
  const edgesOf = (item: Element) => {
    const { left, top, width, height } = item.getBoundingClientRect();
    return across ? { start: left, length: width } : { start: top, length: height };
  };

  const end = ({ currentTarget }: PointerEvent<HTMLElement>) => {
    currentTarget.style.translate = '';
    currentTarget.classList.remove('is-dragging');
  };

  return (key: string, select: () => void = () => {}) => ({
    onPointerDown: (press: PointerEvent<HTMLElement>) => {
      const { button, target, currentTarget, pointerId } = press;
      if (button !== 0 || (target as Element).closest('button')) return;
      currentTarget.setPointerCapture(pointerId);
      const { start, length } = edgesOf(currentTarget);
      const first = currentTarget.parentElement?.firstElementChild ?? currentTarget;
      drag.current = {
        ...{ key, start: placeOf(press), grab: placeOf(press) - start },
        ...{ base: edgesOf(first).start, pitch: length + gap, active: false },
      };
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      const { current } = drag;
      const { currentTarget } = event;
      const place = placeOf(event);
      if (!current || (!current.active && Math.abs(place - current.start) < DRAG_PX)) return;
      const begins = !current.active;
      current.active = true;
      currentTarget.classList.add('is-dragging');
      const way = place - current.grab - current.base;
      const to = clamp(Math.round(way / current.pitch), 0, keys.length - 1);
      const from = keys.indexOf(current.key);
      if (from !== to || begins) onMove(movedTo(keys, from, to), begins);
      const shift = `${way - to * current.pitch}px`;
      currentTarget.style.translate = across ? shift : `0 ${shift}`;
    },
    onPointerUp: end,
    onPointerCancel: (event: PointerEvent<HTMLElement>) => {
      drag.current = null;
      end(event);
    },
    onClick: () => {
      const wasDragged = drag.current?.active;
      drag.current = null;
      if (!wasDragged) select();
    },
  });
};
