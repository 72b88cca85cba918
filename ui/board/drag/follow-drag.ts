import { followPointer } from '../../kit/follow-pointer.ts';
import { swallowClick } from '../../kit/swallow-click.ts';
import { undoRedoShortcut } from '../../shared/undo-redo-shortcut.ts';
import type { Board } from '../board.ts';
import type { BoardAddress } from '../model/board-pieces.ts';
import { isForDocumentary, resolveDocumentaryDrop } from './documentary-places.ts';
import { type DragMarks, showDragMarks } from './drag-marks.ts';
import { type DropPlace, resolveBoardDrop } from './drop-places.ts';
import { edgeSpeed } from './edge-speed.ts';
import {
  resolveButtonDrop,
  resolveStorageDrop,
  storageOrigin,
  storagePoint,
} from './storage-places.ts';

/** A shorter way is a click. */
const DRAG_PX = 5;

interface Drag {
  canvas: HTMLElement;
  tile: HTMLElement;
  from: BoardAddress[];
  /** Null where it cannot go; the panel it came from is such a place too. */
  drop(place: DropPlace | null, isOverStorage: boolean): void;
}

/** Another film may lie beside this one, with sections of the same names. */
const elementAt = (canvas: HTMLElement, { x, y }: { x: number; y: number }): Element | null => {
  const element = document.elementFromPoint(x, y);
  return canvas.parentElement?.contains(element) ? element : null;
};

/** From the press on a tile, in whichever window, to its release; the answer gives the drag up. */
export const followDrag = (
  { camera, preview, documentary, storage }: Board,
  press: PointerEvent,
  { canvas, tile, from, drop }: Drag,
): (() => void) => {
  const view = tile.ownerDocument.defaultView as Window;
  /** In the page of the board. */
  const pointOf = ({ clientX, clientY }: PointerEvent) => {
    const origin = view === window ? { x: 0, y: 0 } : storageOrigin(storage);
    return { x: clientX + origin.x, y: clientY + origin.y };
  };
  const pressed = pointOf(press);
  /** Storage offers then also what the film shows already. */
  const isCopied = from[0]?.kind === 'storage' && documentary.waitsAt() !== null;
  const listening = new AbortController();
  const { signal } = listening;
  let pointer = pressed;
  let marks: DragMarks | null = null;
  let place: DropPlace | null = null;
  let isOverStorage = false;
  let request = 0;

  const draw = (): void => {
    if (!marks) return;
    const inStorage = storagePoint(storage, pointer);
    isOverStorage = inStorage !== null;
    marks.move(inStorage ?? pointer, inStorage?.panel.ownerDocument ?? document);
    const element = inStorage ? null : elementAt(canvas, pointer);
    if (isForDocumentary(element, from) || (isCopied && !inStorage))
      place = resolveDocumentaryDrop(element, pointer, from);
    else if (inStorage) place = resolveStorageDrop(inStorage, from);
    else place = resolveButtonDrop(element, from) ?? resolveBoardDrop(element, pointer, from);
    marks.aim(place);
    cancelAnimationFrame(request);
    if (inStorage) return;
    const isAtPlace = place !== null;
    const speed = edgeSpeed(canvas.getBoundingClientRect(), pointer, { pressed, isAtPlace });
    if (!speed) return;
    request = requestAnimationFrame(() => {
      const { x, y, zoom } = camera.state.getState();
      camera.look({ x: x + speed.x, y: y + speed.y, zoom });
      draw();
    });
  };

  const end = (): void => {
    listening.abort();
    cancelAnimationFrame(request);
    marks?.remove();
  };

  const giveUp = followPointer(
    { pointerId: press.pointerId, currentTarget: tile },
    {
      move: (event) => {
        pointer = pointOf(event);
        if (marks || Math.hypot(pointer.x - pressed.x, pointer.y - pressed.y) < DRAG_PX) return;
        preview.end();
        const { zoom } = camera.state.getState();
        marks = showDragMarks(canvas, tile, { count: from.length, zoom });
      },
      draw,
      drop: () => {
        draw();
        end();
        if (!marks) return;
        swallowClick({ released: true, view });
        drop(place, isOverStorage);
      },
      cancel: () => {
        end();
        if (marks) swallowClick({ released: false, view });
      },
    },
  );
  view.addEventListener('blur', giveUp, { signal });
  // Scrolled out of sight, a clip of Storage would be gone, and the drag would never end.
  const cards = tile.closest('.vel-storageresults');
  view.addEventListener(
    'wheel',
    (event) => marks && cards?.contains(event.target as Node) && event.preventDefault(),
    { passive: false, signal },
  );
  view.addEventListener(
    'keydown',
    (event) => {
      // Nothing changes under a shot that is held.
      if (marks && (event.key === 'Escape' || undoRedoShortcut(event))) event.preventDefault();
      if (event.key === 'Escape') giveUp();
    },
    { capture: true, signal },
  );
  return giveUp;
};
