/*
 * Lets a panel follow the pointer that holds it, and gives its place as custom properties for the
 * style sheet. The place stays null until the first draw and again after `reset`.
 */
import { type CSSProperties, type PointerEvent, useState } from 'react';
import { followPointer } from './follow-pointer.ts';

/** From the left and the lower edge of the window. */
interface Place {
  left: number;
  bottom: number;
}

/** A panel's title bar takes it along. */
export const useMovedPanel = () => {
  const [place, setPlace] = useState<Place | null>(null);

  const grab = (press: PointerEvent<HTMLElement>): void => {
    const panel = press.currentTarget.closest('section');
    if (!panel) return;
    const { left, bottom } = panel.getBoundingClientRect();
    // Kept from the press on, so the panel doesn't jump under the pointer. With its lower edge at
    // 700 and a press at 300, 400 is held; at pointer 320 in a window 900 high, `bottom` becomes
    // 180.
    const held = { x: press.clientX - left, y: bottom - press.clientY };
    let pointer = { x: press.clientX, y: press.clientY };
    const draw = () =>
      setPlace({ left: pointer.x - held.x, bottom: innerHeight - pointer.y - held.y });
    followPointer(press, {
      move: ({ clientX: x, clientY: y }) => {
        pointer = { x, y };
      },
      draw,
      drop: draw,
    });
  };

  return {
    isMoved: place !== null,
    grab,
    /** Back to its usual place. */
    reset: () => setPlace(null),
    style: {
      '--panel-left': `${place?.left}px`,
      '--panel-bottom': `${place?.bottom}px`,
    } as CSSProperties,
  };
};
