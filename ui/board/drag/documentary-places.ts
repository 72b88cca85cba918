import type { BoardAddress } from '../model/board-pieces.ts';
import { DOCUMENTARY } from '../model/shown-documentary.ts';
import { BAR, type DropPlace, findCaret, type Point, tileAt } from './drop-places.ts';

/** What lies under the pointer among speeches, and the shots between them. */

const isInDocumentary = (element: Element | null): element is Element =>
  Boolean(element?.closest(`[data-section-id="${DOCUMENTARY}"]`));

/** Its own items stay in it. */
export const isForDocumentary = (element: Element | null, dragged: BoardAddress[]): boolean =>
  dragged[0]?.kind === 'documentary' || isInDocumentary(element);

/** So near a tile's side, as a share of its width, a shot goes beside it. */
const SIDE = 0.2;

const isInMiddle = (tile: HTMLElement, { x }: Point): boolean => {
  const { left, width } = tile.getBoundingClientRect();
  return Math.abs(x - left - width / 2) < width * (0.5 - SIDE);
};

/** Null where the dragged one cannot go. */
export const resolveDocumentaryDrop = (
  element: Element | null,
  point: Point,
  dragged: BoardAddress[],
): DropPlace | null => {
  if (!isInDocumentary(element) || dragged.length !== 1) return null;
  const bar = element.closest<HTMLElement>(BAR);
  if (bar) return { mark: bar, drop: { kind: 'documentary', place: {} } };
  const grid = element.closest('.vel-clustergrid');
  if (!grid) return null;
  const tile = tileAt(element);
  const { docuItem: replaceId, docuKind } = tile?.dataset ?? {};
  const isReplacing = dragged[0]?.kind !== 'documentary' && docuKind === 'broll';
  if (tile && replaceId && isReplacing && isInMiddle(tile, point))
    return { mark: tile, drop: { kind: 'documentary', place: { replaceId } } };
  const caret = findCaret(grid, point);
  if (!caret) return null;
  const { side, address } = caret;
  return { caret, drop: { kind: 'documentary', place: { besideId: address.id, side } } };
};
