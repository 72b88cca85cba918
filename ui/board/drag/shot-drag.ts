import './drag.css';
import { followPointer } from '../../kit/follow-pointer.ts';
import { undoRedoShortcut } from '../../shared/undo-redo-shortcut.ts';
import type { Board } from '../board.ts';
import { focusReserves } from '../canvas/arrange.ts';
import type { BoardAddress } from '../model/board-pieces.ts';
import { type DropPlace, resolveBoardDrop, tileAddress, tileAt } from './drop-places.ts';
import { swallowClick } from './swallow-click.ts';
import { followTileSelection } from './tile-selection.ts';

/** A shorter way is a click. */
const DRAG_PX = 5;
/** So near an edge the board moves, and the nearer the faster. */
const EDGE_PX = 110;
/** Over a place that would take the shot, or one could not aim at it. */
const EDGE_PX_AT_PLACE = 30;
const MOST_PX_IN_FRAME = 20;

const TARGET = 'is-storage-swap-target';

/** Towards what lies beyond an edge, once the pointer is nearer to it than where it was pressed. */
const speedAt = (at: number, pressed: number, [from, to]: [number, number], edge: number) => {
  const speed = (distance: number, before: number) => {
    const depth = Math.min(edge, before) - distance;
    return depth > 0 ? Math.ceil(Math.min(1, depth / edge) * MOST_PX_IN_FRAME) : 0;
  };
  return speed(at - from, pressed - from) - speed(to - at, to - pressed);
};

const isInside = ({ left, right, top, bottom }: DOMRect, x: number, y: number): boolean =>
  x >= left && x <= right && y >= top && y <= bottom;

/** The picture of what is dragged, under the pointer. */
const createGhost = (tile: HTMLElement, count: number): HTMLElement => {
  const { width, height } = tile.getBoundingClientRect();
  const ghost = document.createElement('div');
  ghost.className = 'vel-dragghost';
  ghost.dataset.count = count > 1 ? String(count) : '';
  ghost.style.width = `${width}px`;
  ghost.style.height = `${height}px`;
  const picture = tile.firstElementChild?.cloneNode();
  if (picture) ghost.append(picture);
  return ghost;
};

/** Shots are moved by hand, until the returned function is called. */
export const followDrags = (board: Board, canvas: HTMLElement): (() => void) => {
  const { camera, clips, preview, arrange, shown, film } = board;
  const selection = followTileSelection(canvas);
  const caret = document.createElement('div');
  caret.className = 'vel-dropcaret';
  caret.hidden = true;
  document.body.append(caret);
  let cancelDrag = () => {};

  const drop = (place: DropPlace, from: BoardAddress[]): void => {
    const isDone =
      place.drop.kind === 'reorder'
        ? clips.reorder(place.drop.shot, place.drop)
        : clips.transfer(from, place.drop.to);
    if (!isDone) return;
    selection.clear();
    if (place.drop.kind !== 'transfer' || place.drop.to.kind !== 'reserves') return;
    const ids = shown.getState().clusters.map(({ id }) => id);
    arrange(focusReserves(place.drop.to.sectionId ?? '', ids));
  };

  const press = (event: PointerEvent): void => {
    const tile = tileAt(event.target as Element);
    const own = tile && tileAddress(tile);
    if (event.button !== 0 || !own || (event.target as Element).closest('[role="button"]')) return;
    const from =
      own.kind === 'film'
        ? [own]
        : selection.addresses(tile, own).filter(({ kind }) => kind !== 'film');
    const pointer = { x: event.clientX, y: event.clientY };
    const listening = new AbortController();
    const { signal } = listening;
    let ghost: HTMLElement | null = null;
    let place: DropPlace | null = null;
    let request = 0;

    const aim = (next: DropPlace | null): void => {
      place?.mark?.classList.remove(TARGET);
      next?.mark?.classList.add(TARGET);
      place = next;
      caret.hidden = !next?.caret;
      if (!next?.caret) return;
      const { left, top, height } = next.caret;
      caret.style.transform = `translate(${left - 1}px, ${top}px)`;
      caret.style.height = `${height}px`;
    };

    const draw = (): void => {
      if (!ghost) return;
      const { x, y } = pointer;
      ghost.style.transform = `translate(${x}px, ${y}px) translate(-50%, -50%)`;
      aim(resolveBoardDrop(document.elementFromPoint(x, y), pointer, from));
      const box = canvas.getBoundingClientRect();
      const edge = place ? EDGE_PX_AT_PLACE : EDGE_PX;
      const right = speedAt(x, event.clientX, [box.left, box.right], edge);
      const down = speedAt(y, event.clientY, [box.top, box.bottom], edge);
      cancelAnimationFrame(request);
      if (!isInside(box, x, y) || (!right && !down)) return;
      request = requestAnimationFrame(() => {
        const now = camera.state.getState();
        camera.look({ ...now, x: now.x + right, y: now.y + down });
        draw();
      });
    };

    const begin = (): void => {
      preview.end();
      ghost = createGhost(tile, from.length);
      document.body.append(ghost);
      tile.classList.add('is-dragsource');
      canvas.classList.add('is-dragging');
    };

    const end = (): void => {
      listening.abort();
      cancelAnimationFrame(request);
      aim(null);
      ghost?.remove();
      tile.classList.remove('is-dragsource');
      canvas.classList.remove('is-dragging');
    };

    const giveUp = followPointer(
      { pointerId: event.pointerId, currentTarget: tile },
      {
        move: ({ clientX: x, clientY: y }) => {
          Object.assign(pointer, { x, y });
          if (!ghost && Math.hypot(x - event.clientX, y - event.clientY) >= DRAG_PX) begin();
        },
        draw,
        drop: () => {
          const isDragged = ghost !== null;
          if (isDragged) draw();
          const target = place;
          end();
          if (!isDragged) return;
          swallowClick({ released: true });
          if (target) drop(target, from);
        },
        cancel: () => {
          if (ghost) swallowClick({ released: false });
          end();
        },
      },
    );
    cancelDrag = giveUp;
    window.addEventListener('blur', giveUp, { signal });
    window.addEventListener(
      'keydown',
      (key) => {
        // Nothing changes under a shot that is held.
        if (ghost && (key.key === 'Escape' || undoRedoShortcut(key))) key.preventDefault();
        if (key.key === 'Escape') giveUp();
      },
      { capture: true, signal },
    );
  };

  canvas.addEventListener('pointerdown', press);
  const stopWatching = film.subscribe((now, before) => {
    if (now.drafts.length !== before.drafts.length || now.cloudJobId !== before.cloudJobId)
      selection.clear();
  });
  return () => {
    canvas.removeEventListener('pointerdown', press);
    stopWatching();
    cancelDrag();
    caret.remove();
    selection.stop();
  };
};
