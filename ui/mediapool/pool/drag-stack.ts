import type { DragEvent } from 'react';

/** Several clips are dragged as a small stack of the one that was pressed, with their number. */

const LARGEST = { width: 200, height: 120 };
const MOST_BEHIND = 3;

export const setDragStack = (
  { currentTarget, dataTransfer }: DragEvent<HTMLElement>,
  count: number,
): void => {
  const width = Math.min(currentTarget.offsetWidth, LARGEST.width);
  const height = Math.min(currentTarget.offsetHeight, LARGEST.height);
  const stack = document.createElement('div');
  stack.className = 'pool-drag-stack';
  stack.style.width = `${width}px`;
  stack.style.height = `${height}px`;
  for (let place = Math.min(MOST_BEHIND, count - 1); place >= 0; place--) {
    const card = currentTarget.cloneNode(true) as HTMLElement;
    card.style.setProperty('--place', `${place}`);
    stack.append(card);
  }
  const badge = document.createElement('b');
  badge.textContent = `${count}`;
  stack.append(badge);
  document.body.append(stack);
  dataTransfer.setDragImage(stack, width * 0.35, height / 2);
  // The picture is taken once this event is over.
  setTimeout(() => stack.remove());
};
