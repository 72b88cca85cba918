import { followBand, sightOf } from '../../media/tiles/band.ts';
import { layOutTiles, tilesInBox } from '../../media/tiles/model/tile-layout.ts';
import { STORAGE_TILES } from '../model/storage/grid.ts';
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

/** Selects all that a band over the cards touches, those out of sight too, and keeps the rest. */
export const startLasso = (
  storage: ClipStorage,
  press: PointerEvent,
  { area, cards, kept }: { area: HTMLElement; cards: HTMLElement; kept: string[] },
): void => {
  if (press.clientX >= sightOf(area).right) return;
  const { items } = storage.shown();
  const layout = layOutTiles(STORAGE_TILES, cards.clientWidth);
  const listening = new AbortController();
  const { signal } = listening;
  let held: ReadonlySet<string> = new Set(kept);

  const giveUp = followBand(
    press,
    {
      ...{ tiles: cards, least: LASSO_PX, look: 'accent' },
      sight: () => sightOf(area),
      scroll: { area, edge: EDGE_PX, speed: (depth) => Math.min(MOST_PX_IN_FRAME, depth / 3) },
    },
    {
      hold: (box) => {
        const inside = (box ? tilesInBox(layout, items.length, box) : []).flatMap((place) => {
          const item = items[place];
          return item?.isFree ? item.id : [];
        });
        const now = new Set([...kept, ...inside]);
        if (now.size === held.size && inside.every((id) => held.has(id))) return;
        held = now;
        storage.hold(held);
      },
      drop: (isDrawn) => {
        listening.abort();
        if (isDrawn) storage.select(held);
      },
      cancel: () => {
        listening.abort();
        storage.hold(null);
      },
    },
  );
  // Other cards lie there now, or none.
  signal.addEventListener(
    'abort',
    storage.state.subscribe(({ look }, before) => look !== before.look && giveUp()),
  );
  const view = area.ownerDocument.defaultView as Window;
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
