import { type PointerEvent, useRef } from 'react';
import { clamp } from '../shared/clamp.ts';
import { movedTo } from '../shared/moved-to.ts';
import { followPointer } from './follow-pointer.ts';
import { swallowClick } from './swallow-click.ts';

/** A shorter way is a click. */
const DRAG_PX = 5;

interface Options {
  /** Of all items, as they lie now. */
  keys: string[];
  /** Pixels between two items. */
  gap: number;
  /** For items side by side; else they lie below each other. */
  across?: boolean;
  /** The part by which an item is taken, and as long as which it counts. */
  handle?: string;
  /** Puts the items in order while one of them is dragged; with `begins` it is the first time. */
  onMove(keys: string[], begins: boolean): void;
  /** The item was let go, or taken back: its drag was called off. */
  onEnd?(isDropped: boolean): void;
}

/**
 * Items of a list are put in order by hand, and the others make room. The answer gives each item its
 * handlers; `select` is what a click does, and a drag that ends does not.
 */
export const useReordering = ({ keys, gap, across = false, handle, onMove, onEnd }: Options) => {
  const pressedAt = useRef<number | null>(null);
  const placeOf = (event: Pick<PointerEvent, 'clientX' | 'clientY'>): number =>
    across ? event.clientX : event.clientY;
  const edgesOf = (item: Element) => {
    const taken = handle ? (item.querySelector(handle) ?? item) : item;
    const { left, top, width, height } = taken.getBoundingClientRect();
    return across ? { start: left, length: width } : { start: top, length: height };
  };

  const drag = (press: PointerEvent<HTMLElement>, key: string, pressed: number): void => {
    const { currentTarget: item, pointerId } = press;
    const list = item.parentElement as HTMLElement;
    const { start, length } = edgesOf(item);
    const pitch = length + gap;
    const base = edgesOf(list.firstElementChild as Element).start;
    let order = keys;
    const move = (event: Pick<PointerEvent, 'clientX' | 'clientY'>): void => {
      const way = placeOf(event) - (pressed - start) - base;
      const to = clamp(Math.round(way / pitch), 0, order.length - 1);
      const from = order.indexOf(key);
      const begins = order === keys;
      if (from !== to || begins) {
        order = [...movedTo(order, from, to)];
        onMove(order, begins);
      }
      const shift = `${way - to * pitch}px`;
      item.style.translate = across ? shift : `0 ${shift}`;
    };
    const end = (isDropped: boolean) => {
      item.style.translate = '';
      item.classList.remove('is-dragging');
      onEnd?.(isDropped);
    };
    item.classList.add('is-dragging');
    move(press);
    // An item that changes its place in the page loses its pointer; the list stays.
    followPointer(
      { pointerId, currentTarget: list },
      {
        move,
        drop: () => {
          end(true);
          swallowClick({ released: true });
        },
        cancel: () => end(false),
      },
    );
  };

  return (key: string, select: () => void = () => {}) => ({
    onPointerDown: (press: PointerEvent<HTMLElement>) => {
      const target = press.target as Element;
      const isTaken = !target.closest('button, input') && (!handle || target.closest(handle));
      const isOwn = press.button === 0 && isTaken;
      pressedAt.current = isOwn ? placeOf(press) : null;
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      const { current: pressed } = pressedAt;
      if (pressed === null || Math.abs(placeOf(event) - pressed) < DRAG_PX) return;
      pressedAt.current = null;
      if (event.buttons > 0) drag(event, key, pressed);
    },
    onClick: select,
  });
};
