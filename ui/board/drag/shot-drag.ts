import { followPointer } from '../../kit/follow-pointer.ts';
import { undoRedoShortcut } from '../../shared/undo-redo-shortcut.ts';
import type { Board } from '../board.ts';
import { focusReserves } from '../canvas/arrange.ts';
import type { BoardAddress } from '../model/board-pieces.ts';
import { type DragMarks, showDragMarks } from './drag-marks.ts';
import {
  type BoardDrop,
  type DropPlace,
  resolveBoardDrop,
  tileAddress,
  tileAt,
} from './drop-places.ts';
import { edgeSpeed } from './edge-speed.ts';
import { swallowClick } from './swallow-click.ts';
import { followTileSelection } from './tile-selection.ts';

/** A shorter way is a click. */
const DRAG_PX = 5;

interface Drag {
  canvas: HTMLElement;
  tile: HTMLElement;
  from: BoardAddress[];
  drop(place: BoardDrop): void;
}

/** From the press on a tile to its release; the answer gives the drag up. */
const followDrag = (
  { camera, preview }: Board,
  press: PointerEvent,
  { canvas, tile, from, drop }: Drag,
): (() => void) => {
  const pressed = { x: press.clientX, y: press.clientY };
  const listening = new AbortController();
  const { signal } = listening;
  let pointer = pressed;
  let marks: DragMarks | null = null;
  let place: DropPlace | null = null;
  let request = 0;

  const draw = (): void => {
    if (!marks) return;
    place = resolveBoardDrop(document.elementFromPoint(pointer.x, pointer.y), pointer, from);
    marks.move(pointer);
    marks.aim(place);
    cancelAnimationFrame(request);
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
      move: ({ clientX: x, clientY: y }) => {
        pointer = { x, y };
        if (marks || Math.hypot(x - pressed.x, y - pressed.y) < DRAG_PX) return;
        preview.end();
        marks = showDragMarks(canvas, tile, from.length);
      },
      draw,
      drop: () => {
        draw();
        end();
        if (!marks) return;
        swallowClick({ released: true });
        if (place) drop(place.drop);
      },
      cancel: () => {
        end();
        if (marks) swallowClick({ released: false });
      },
    },
  );
  window.addEventListener('blur', giveUp, { signal });
  window.addEventListener(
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

/** Shots are moved by hand, until the returned function is called. */
export const followDrags = (board: Board, canvas: HTMLElement): (() => void) => {
  const { clips, arrange, shown, film } = board;
  const selection = followTileSelection(canvas);
  let giveUp = () => {};

  const drop = (place: BoardDrop, from: BoardAddress[]): void => {
    const isDone =
      place.kind === 'reorder' ? clips.reorder(place.shot, place) : clips.transfer(from, place.to);
    if (!isDone) return;
    selection.clear();
    if (place.kind !== 'transfer' || place.to.kind !== 'reserves') return;
    const ids = shown.getState().clusters.map(({ id }) => id);
    arrange(focusReserves(place.to.sectionId ?? '', ids));
  };

  const press = (event: PointerEvent): void => {
    const target = event.target as Element;
    const tile = tileAt(target);
    const own = tile && tileAddress(tile);
    if (event.button !== 0 || !own || target.closest('[role="button"]')) return;
    const from =
      own.kind === 'film'
        ? [own]
        : selection.addresses(tile, own).filter(({ kind }) => kind !== 'film');
    giveUp = followDrag(board, event, { canvas, tile, from, drop: (place) => drop(place, from) });
  };

  canvas.addEventListener('pointerdown', press);
  const stopWatching = film.subscribe((now, before) => {
    if (now.drafts.length !== before.drafts.length || now.cloudJobId !== before.cloudJobId)
      selection.clear();
  });
  return () => {
    canvas.removeEventListener('pointerdown', press);
    stopWatching();
    giveUp();
    selection.stop();
  };
};
