/*
 * Turns a press on a card into a move or a pull, and reports the new places when it is dropped.
 * While the pointer travels, the card's rect is kept in the closure and shown through `moved` in
 * the board's state; the saved positions change on the drop alone. One gesture runs at a time, and
 * `giveUp` holds the way to end it.
 */
import type { PointerEvent } from 'react';
import type { CardPositions } from '../../../../common/films/script.ts';
import { followPointer } from '../../../kit/follow-pointer.ts';
import type { Edge } from '../../../kit/monitor/model/viewer-geometry.ts';
import type { BoardState, DrawnBoard } from './board.ts';
import { clampCardRect, movedCard, pulledCard } from './model/card-places.ts';

/** A shorter way is a click. */
const DRAG_PX = 5;

/** As all cards lie now, so that none of them moves when another one does. */
export const placesOf = ({ positions, cards }: DrawnBoard): CardPositions => ({
  ...positions,
  ...Object.fromEntries(cards.map(({ row, rect }) => [row.path, rect])),
});

/** Moves cards and pulls at their edges. */
export const createCardGestures = (
  state: { setState(next: Partial<BoardState>): void },
  drawn: () => DrawnBoard,
) => {
  // Does nothing until a first gesture, so `letGo` can be called at any time.
  let giveUp = () => {};
  return {
    /** Ends what is going on. */
    letGo: () => giveUp(),
    /** Without an edge the card is moved. */
    grab: (path: string, press: PointerEvent<HTMLElement>, edge?: Edge) => {
      // Comes before the checks, so even a press that is turned down ends the gesture before it.
      giveUp();
      const start = drawn().cards.find(({ row }) => row.path === path)?.rect;
      const board = press.currentTarget.closest('.doc-board');
      const page = press.currentTarget.ownerDocument;
      if (press.button !== 0 || !start || !board) return;
      press.preventDefault();
      // The start in the board's own coordinates, with its scrolling: pressed at 200 while
      // scrolled by 100 gives 300. If the board scrolls on to 150 under a still pointer, the next
      // move finds a travel of 50.
      const [x, y] = [press.clientX + board.scrollLeft, press.clientY + board.scrollTop];
      const pressed = { x: press.clientX, y: press.clientY };
      let isMoving = false;
      let rect = start;
      const listening = new AbortController();
      const end = () => {
        listening.abort();
        state.setState({ moved: null });
      };
      giveUp = followPointer(press, {
        move: ({ clientX, clientY }) => {
          // Once it moves it goes on moving, also back near the start. A way of 3 across and 4
          // down is 5 and counts.
          isMoving ||= Math.hypot(clientX - pressed.x, clientY - pressed.y) >= DRAG_PX;
          if (!isMoving) return;
          const travel = { x: clientX + board.scrollLeft - x, y: clientY + board.scrollTop - y };
          // Reckoned from `start` each time, not from the last rect, so that clamping on the way
          // does not add up.
          const next = edge ? pulledCard(start, travel, edge) : movedCard(start, travel);
          rect = clampCardRect(next, drawn().size);
        },
        draw: () => isMoving && state.setState({ moved: { path, rect } }),
        drop: () => {
          const { onPositionsChange } = drawn();
          const hasChanged = rect.x !== start.x || rect.y !== start.y;
          const isResized = rect.width !== start.width || rect.height !== start.height;
          // The moved card's rect comes last, or its old place would win over it.
          if (hasChanged || isResized) onPositionsChange({ ...placesOf(drawn()), [path]: rect });
          end();
        },
        cancel: end,
      });
      // Caught on the way down, so that elements below the page's root do not take the same
      // Escape; `end` removes the listener.
      page.addEventListener(
        'keydown',
        (event) => {
          if (event.key !== 'Escape') return;
          event.stopPropagation();
          giveUp();
        },
        { capture: true, signal: listening.signal },
      );
    },
  };
};
