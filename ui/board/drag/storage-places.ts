import type { BoardAddress } from '../model/board-pieces.ts';
import type { TransferTarget } from '../model/move-pieces.ts';
import type { ClipStorage } from '../storage/storage.ts';
import type { DropCaret, DropPlace } from './drop-places.ts';

/** What of the Storage panel lies under the pointer, which may be over another window. */

interface Point {
  x: number;
  y: number;
}

/** A point of the page that the Storage panel is drawn in. */
export interface StoragePoint extends Point {
  panel: HTMLElement;
}

const CARD = '[data-storage-clip-id]';

/** Where the page of the panel's own window begins, seen from the board's. */
export const storageOrigin = (storage: ClipStorage): Point => {
  const host = storage.host.getState();
  const { main, storage: own } = host?.window
    ? host.geometry.getState()
    : { main: null, storage: null };
  return main && own ? { x: own.x - main.x, y: own.y - main.y } : { x: 0, y: 0 };
};

/** Null for a point of the board's page that the panel does not cover. */
export const storagePoint = (storage: ClipStorage, { x, y }: Point): StoragePoint | null => {
  const panel = storage.host.getState()?.container.firstElementChild as HTMLElement | undefined;
  if (!panel) return null;
  const origin = storageOrigin(storage);
  const point = { x: x - origin.x, y: y - origin.y };
  const { left, right, top, bottom } = panel.getBoundingClientRect();
  const isInside = point.x >= left && point.x < right && point.y >= top && point.y < bottom;
  return isInside ? { ...point, panel } : null;
};

const GAP = 6;

const besideCard = (
  card: HTMLElement,
  { x, y }: Point,
  isColumn: boolean,
): Pick<DropCaret, 'side' | 'left' | 'top' | 'width' | 'height'> => {
  const { left, right, top, bottom, width, height } = card.getBoundingClientRect();
  const isBefore = isColumn ? y < top + height / 2 : x < left + width / 2;
  const side = isBefore ? 'before' : 'after';
  if (isColumn)
    return { side, left, top: (isBefore ? top - GAP : bottom + GAP) - 1, width, height: 2 };
  return { side, left: isBefore ? left - GAP / 2 : right + GAP / 2, top, height };
};

/** Over no card: the next one after the pointer, in the order of reading. */
const nextCard = (cards: HTMLElement[], { x, y }: Point): HTMLElement | undefined =>
  cards.find((card) => {
    const { left, top, bottom, width } = card.getBoundingClientRect();
    return top > y || (bottom >= y && x < left + width / 2);
  });

const findCaret = (
  cards: HTMLElement[],
  card: HTMLElement | null,
  point: Point,
): DropCaret | null => {
  const next = card ?? nextCard(cards, point);
  const beside = next ?? cards.at(-1);
  if (!beside) return null;
  const isColumn = beside.parentElement?.dataset.columns === '1';
  const { left, top, right, bottom } = beside.getBoundingClientRect();
  const end = next ? { x: left, y: top } : { x: right, y: bottom };
  const id = beside.dataset.storageClipId ?? '';
  const place = besideCard(beside, card ? point : end, isColumn);
  return { address: { kind: 'storage', id }, ...place };
};

/** Shots of the film trade places with a clip; all others go in between, or to another section. */
export const resolveStorageDrop = (
  { panel, ...point }: StoragePoint,
  dragged: BoardAddress[],
): DropPlace | null => {
  const element = panel.ownerDocument.elementFromPoint(point.x, point.y);
  const isFilm = dragged[0]?.kind === 'film';
  const to = (target: Omit<TransferTarget, 'kind'>): DropPlace['drop'] => ({
    kind: 'transfer',
    to: { kind: 'storage', ...target },
  });
  const section = element?.closest<HTMLElement>('[data-storage-section-target]');
  if (section)
    return isFilm
      ? null
      : { mark: section, drop: to({ sectionId: section.dataset.storageSectionTarget }) };

  const zone = element?.closest<HTMLElement>('[data-storage-drop-zone]');
  if (!zone || !element) return null;
  const sectionId = zone.dataset.storageDropSection;
  const card = element.closest<HTMLElement>(CARD);
  const id = card?.dataset.storageClipId;
  if (isFilm) return card && id ? { mark: card, drop: to({ id, sectionId }) } : null;
  if (dragged.some((address) => address.id === id)) return null;
  if (!card && zone.dataset.storageDropZone === 'clips' && element.closest('button')) return null;
  // Dropped next to itself, a clip stays there.
  const others = Array.from(zone.querySelectorAll<HTMLElement>(CARD)).filter(({ dataset }) =>
    dragged.every((address) => address.id !== dataset.storageClipId),
  );
  const caret = findCaret(others, card, point);
  if (!caret) return { drop: to({ sectionId }) };
  return { caret, drop: to({ sectionId, [`${caret.side}Id`]: caret.address.id }) };
};

/** The button that opens Storage takes clips as well: each goes to where it came from. */
export const resolveButtonDrop = (
  element: Element | null,
  dragged: BoardAddress[],
): DropPlace | null => {
  const button = element?.closest<HTMLElement>('.vel-broll-machine[aria-expanded="false"]');
  if (!button || dragged[0]?.kind === 'film') return null;
  const to = { kind: 'storage', restorePosition: true, restoreOrigins: true, sourceOrder: true };
  return { mark: button, drop: { kind: 'transfer', to: to as TransferTarget } };
};
