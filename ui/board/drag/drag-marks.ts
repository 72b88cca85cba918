import './drag.css';
import type { DropPlace } from './drop-places.ts';

/** What is seen of a drag: the shot under the pointer, and where it would go. */
export interface DragMarks {
  move(pointer: { x: number; y: number }): void;
  aim(place: DropPlace | null): void;
  remove(): void;
}

const TARGET = 'is-storage-swap-target';

const layer = (className: string): HTMLElement => {
  const element = document.createElement('div');
  element.className = className;
  document.body.append(element);
  return element;
};

export const showDragMarks = (canvas: HTMLElement, tile: HTMLElement, count: number): DragMarks => {
  const { width, height } = tile.getBoundingClientRect();
  const ghost = layer('vel-dragghost');
  ghost.dataset.count = count > 1 ? String(count) : '';
  ghost.style.width = `${width}px`;
  ghost.style.height = `${height}px`;
  const picture = tile.firstElementChild?.cloneNode();
  if (picture) ghost.append(picture);
  const caret = layer('vel-dropcaret');
  tile.classList.add('is-dragsource');
  canvas.classList.add('is-dragging');
  let target: HTMLElement | undefined;

  const aim = (place: DropPlace | null): void => {
    target?.classList.remove(TARGET);
    target = place?.mark;
    target?.classList.add(TARGET);
    caret.hidden = !place?.caret;
    if (!place?.caret) return;
    const { left, top, height } = place.caret;
    caret.style.transform = `translate(${left - 1}px, ${top}px)`;
    caret.style.height = `${height}px`;
  };
  return {
    aim,
    move: ({ x, y }) => {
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
