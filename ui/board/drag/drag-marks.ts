/*
 * Shows a drag with two layers at the end of the page, a ghost of the tile and a caret, and with
 * classes on the tile, the canvas and the target. `showDragMarks` puts up the layers at once, and
 * the functions it returns share them and the current target. `remove` has to end each drag, since
 * it alone takes the layers and classes away again.
 */
import './drag.css';
import { GRID_TILE_HEIGHT, GRID_TILE_WIDTH } from '../model/cluster-layout.ts';
import type { DropPlace } from './drop-places.ts';

/** What is seen of a drag: the shot under the pointer, and where it would go. */
export interface DragMarks {
  /** A point of that page. */
  move(pointer: { x: number; y: number }, page: Document): void;
  aim(place: DropPlace | null): void;
  remove(): void;
}

const TARGET = 'is-storage-swap-target';
const CARET_PX = 2;

const layer = (className: string): HTMLElement => {
  const element = document.createElement('div');
  element.className = className;
  document.body.append(element);
  return element;
};

/** What a shot measures on the board; clips from elsewhere come to be one. */
const sizeOf = (tile: HTMLElement, zoom: number) =>
  tile.matches('.vel-boardtile')
    ? tile.getBoundingClientRect()
    : { width: GRID_TILE_WIDTH * zoom, height: GRID_TILE_HEIGHT * zoom };

export const showDragMarks = (
  canvas: HTMLElement,
  tile: HTMLElement,
  { count, zoom }: { count: number; zoom: number },
): DragMarks => {
  const { width, height } = sizeOf(tile, zoom);
  const ghost = layer('vel-dragghost');
  // One clip alone leaves the attribute empty; only several are counted.
  ghost.dataset.count = count > 1 ? String(count) : '';
  ghost.style.width = `${width}px`;
  ghost.style.height = `${height}px`;
  // A shallow clone: the element comes with its attributes but without its children.
  const picture = tile.firstElementChild?.cloneNode();
  if (picture) ghost.append(picture);
  const caret = layer('vel-dropcaret');
  tile.classList.add('is-dragsource');
  canvas.classList.add('is-dragging');
  let target: HTMLElement | undefined;

  const aim = (place: DropPlace | null): void => {
    // The former target is cleared first, so no more than one is marked, and null leaves none.
    target?.classList.remove(TARGET);
    target = place?.mark;
    target?.classList.add(TARGET);
    caret.hidden = !place?.caret;
    if (!place?.caret) return;
    const { left, top, width = CARET_PX, height } = place.caret;
    // One pixel to the left centres the thin caret: for a place at 300 it covers 299 to 301.
    caret.style.transform = `translate(${left - 1}px, ${top}px)`;
    caret.style.width = `${width}px`;
    caret.style.height = `${height}px`;
  };
  return {
    aim,
    move: ({ x, y }, page) => {
      // Appending to another window's page takes both layers out of the former one. They move
      // together, so the ghost's page tells for both.
      if (ghost.ownerDocument !== page) page.body.append(ghost, caret);
      ghost.style.transform = `translate(${x}px, ${y}px) translate(-50%, -50%)`;
    },
    remove: () => {
      aim(null);
      ghost.remove();
      caret.remove();
      tile.classList.remove('is-dragsource');
      canvas.classList.remove('is-dragging');
    },
  };
};
