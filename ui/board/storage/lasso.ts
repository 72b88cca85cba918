import { followPointer } from '../../kit/follow-pointer.ts';
import { swallowClick } from '../../kit/swallow-click.ts';
import { cardsInBox, type StorageGrid } from '../model/storage/grid.ts';
import type { StorageItem } from '../model/storage/items.ts';
import type { ClipStorage } from './storage.ts';

const CARD = '[data-storage-selection-id]';
/** Between two selected cards they are taken hold of, and not a lasso. */
const BESIDE_PX = 4;
/** A shorter way is a click. */
const LASSO_PX = 8;
/** So near its upper and lower edge the area scrolls, and the nearer the faster. */
const EDGE_PX = 28;
const MOST_PX_IN_FRAME = 14;

export const cardAt = (target: EventTarget): HTMLElement | null =>
  (target as Element).closest<HTMLElement>(CARD);

export const cardBeside = (
  { clientX: x, clientY: y }: PointerEvent,
  area: HTMLElement | null,
): HTMLElement | undefined =>
  Array.from(area?.querySelectorAll<HTMLElement>(`${CARD}.is-selected`) ?? []).find((card) => {
    const { left, right, top, bottom } = card.getBoundingClientRect();
    const isBeside = x >= left - BESIDE_PX && x <= right + BESIDE_PX;
    return isBeside && y >= top - BESIDE_PX && y <= bottom + BESIDE_PX;
  });

interface Ground {
  area: HTMLElement;
  /** Holds the cards; it moves when the area is scrolled. */
  cards: HTMLElement;
  grid: StorageGrid;
  items: StorageItem[];
  /** Selected before, and still with it. */
  kept: string[];
}

/** Selects all that a box over the cards touches, those out of sight too. */
export const startLasso = (
  storage: ClipStorage,
  press: PointerEvent,
  { area, cards, grid, items, kept }: Ground,
): void => {
  const page = area.ownerDocument;
  const view = page.defaultView as Window;
  const bounds = area.getBoundingClientRect();
  if (press.clientX >= bounds.left + area.clientWidth) return;
  const ground = () => cards.getBoundingClientRect();
  const first = ground();
  const start = { x: press.clientX - first.left, y: press.clientY - first.top };
  let pointer = { x: press.clientX, y: press.clientY };
  let box: HTMLElement | null = null;
  let held: ReadonlySet<string> = new Set(kept);
  let request = 0;

  const scroll = (): boolean => {
    const above = bounds.top + EDGE_PX - pointer.y;
    const below = pointer.y - (bounds.bottom - EDGE_PX);
    const depth = Math.max(above, below);
    if (depth <= 0) return false;
    const before = area.scrollTop;
    area.scrollTop += Math.min(MOST_PX_IN_FRAME, depth / 3) * (above > 0 ? -1 : 1);
    return area.scrollTop !== before;
  };

  const draw = (): void => {
    if (!box) {
      const way = Math.hypot(pointer.x - press.clientX, pointer.y - press.clientY);
      if (way < LASSO_PX) return;
      box = page.createElement('div');
      box.className = 'vel-storage-lasso';
      page.body.append(box);
    }
    cancelAnimationFrame(request);
    if (scroll()) request = requestAnimationFrame(draw);
    const { left, top } = ground();
    const x = Math.max(bounds.left, Math.min(pointer.x, bounds.left + area.clientWidth)) - left;
    const y = Math.max(bounds.top, Math.min(pointer.y, bounds.bottom)) - top;
    const touched = {
      left: Math.min(start.x, x),
      right: Math.max(start.x, x),
      top: Math.min(start.y, y),
      bottom: Math.max(start.y, y),
    };
    const upper = Math.max(bounds.top, top + touched.top);
    const lower = Math.min(bounds.bottom, top + touched.bottom);
    box.style.inset = `${upper}px auto auto ${left + touched.left}px`;
    box.style.width = `${touched.right - touched.left}px`;
    box.style.height = `${Math.max(0, lower - upper)}px`;
    const inside = cardsInBox(grid, items.length, touched).flatMap((index) => {
      const item = items[index];
      return item?.isFree ? item.id : [];
    });
    const now = new Set([...kept, ...inside]);
    const isSame = now.size === held.size && inside.every((id) => held.has(id));
    if (isSame) return;
    held = now;
    storage.hold(held);
  };

  const listening = new AbortController();
  const end = (isReleased: boolean): void => {
    listening.abort();
    stopWatching();
    cancelAnimationFrame(request);
    if (!box) return;
    box.remove();
    swallowClick({ released: isReleased, view });
  };
  const giveUp = followPointer(
    { pointerId: press.pointerId, currentTarget: area },
    {
      move: ({ clientX: x, clientY: y }) => {
        pointer = { x, y };
      },
      draw,
      drop: () => {
        draw();
        const wasDrawn = box !== null;
        end(true);
        if (wasDrawn) storage.select(held);
      },
      cancel: () => {
        end(false);
        storage.hold(null);
      },
    },
  );
  // Other cards lie there now, or none.
  const stopWatching = storage.state.subscribe(
    ({ look }, before) => look !== before.look && giveUp(),
  );
  const { signal } = listening;
  view.addEventListener('blur', giveUp, { signal });
  view.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      giveUp();
    },
    { capture: true, signal },
  );
};
