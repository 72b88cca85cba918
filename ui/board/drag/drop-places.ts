/*
 * Works out what a release at the pointer would do, reading the page without changing it. Names on
 * the tiles become addresses, and the tiles' boxes give the caret between them. `resolveBoardDrop`
 * joins the two: it tries a section's bar first, then a swap with the tile under the pointer, and
 * last a place beside a tile. What it returns holds both the marks to show and the drop to carry
 * out.
 */
import type { DocumentaryPlace } from '../documentary/documentary.ts';
import type { BoardAddress } from '../model/board-pieces.ts';
import type { TransferTarget } from '../model/move-pieces.ts';

/** What lies under the pointer, told by the tiles' attributes. */

export const GRIDS = '.vel-clustergrid, .vel-reservesgrid, .vel-broll-shelf';
export const BAR = '.vel-clusterbar';

const PREFIXES = {
  'reserve:': 'reserves',
  'broll-shelf:': 'shelf',
  'docu:': 'documentary',
} as const;

const sectionOf = (element: Element): string | undefined =>
  element.closest<HTMLElement>('[data-section-id]')?.dataset.sectionId;

/**
 * The prefix tells the kind and is cut off: 'reserve:a' becomes id 'a' among the reserves. A name
 * without a known prefix belongs to a shot of the film, and a tile without a name has no address.
 */
export const tileAddress = (tile: HTMLElement): BoardAddress | null => {
  const { dragName: name } = tile.dataset;
  if (!name) return null;
  const sectionId = sectionOf(tile);
  for (const [prefix, kind] of Object.entries(PREFIXES))
    if (name.startsWith(prefix)) return { kind, id: name.slice(prefix.length), sectionId };
  return { kind: 'film', id: name, sectionId };
};

/** A tile right in one of the grids. */
export const tileAt = (element: Element | null): HTMLElement | null =>
  element?.closest<HTMLElement>(`:is(${GRIDS}) > .vel-boardtile`) ?? null;

export const tilesIn = (grid: Element): HTMLElement[] =>
  Array.from(grid.querySelectorAll<HTMLElement>(':scope > .vel-boardtile'));

/**
 * Among reserves the section counts too: one id in two sections makes two addresses.
 */
const isSame = (one: BoardAddress, other: BoardAddress): boolean =>
  one.kind === other.kind &&
  one.id === other.id &&
  (one.kind !== 'reserves' || one.sectionId === other.sectionId);

/** The tile that would trade places with the dragged one: one of the two is in the film. */
export const swapTarget = (
  element: Element | null,
  dragged: BoardAddress[],
): { tile: HTMLElement; address: BoardAddress } | null => {
  const tile = tileAt(element);
  const address = tile && tileAddress(tile);
  const [first, ...more] = dragged;
  // Several dragged clips have no single partner to trade with.
  if (!tile || !address || !first || more.length > 0) return null;
  if (address.kind !== 'film' && first.kind !== 'film') return null;
  return tile.classList.contains('is-dimmed') || isSame(address, first) ? null : { tile, address };
};

/** Between two tiles, or at an end of their row; places on the screen. */
export interface DropCaret {
  address: BoardAddress;
  side: 'before' | 'after';
  left: number;
  top: number;
  /** Of one that lies; others are thin. */
  width?: number;
  height: number;
}

export interface Point {
  x: number;
  y: number;
}

/** As shares of a tile's height, which the board's zoom changes. */
const OUTSIDE = 1 / 18;
/**
 * For a tile 270 high, the caret starts 10 above it and is 290 tall; at an end of the row it
 * stands 15 outside.
 */
const OVERHANG = 1 / 27;

/**
 * Takes the row whose middle is nearest in height, then the first tile in it whose centre lies
 * right of the pointer. With tiles at 100–200 and 220–320, a pointer at 230 gives 'before' the
 * second, at 210, halfway across the gap. A pointer at 300 is past both centres and gives 'after'
 * the second.
 */
export const findCaret = (grid: Element, { x, y }: Point): DropCaret | null => {
  const tiles = tilesIn(grid).map((tile) => ({ tile, box: tile.getBoundingClientRect() }));
  const distance = ({ box }: (typeof tiles)[0]) => Math.abs(box.top + box.height / 2 - y);
  const near = Math.min(...tiles.map(distance));
  // One pixel of tolerance keeps tiles of one row together when their middles differ by a
  // fraction.
  const row = tiles.filter((tile) => distance(tile) < near + 1);
  const next = row.findIndex(({ box }) => box.left + box.width / 2 > x);
  // Past the last centre `next` is -1, which `at` reads as the last tile. An empty grid has none,
  // and so no caret.
  const beside = row.at(next);
  const address = beside && tileAddress(beside.tile);
  if (!address) return null;
  const { left, right, top, height } = beside.box;
  // Only a tile with a left neighbour in its row has a gap to halve.
  const before = next > 0 ? row[next - 1]?.box.right : undefined;
  const edge = next < 0 ? right + height * OUTSIDE : left - height * OUTSIDE;
  return {
    address,
    side: next < 0 ? 'after' : 'before',
    left: before === undefined ? edge : (before + left) / 2,
    top: top - height * OVERHANG,
    height: height * (1 + 2 * OVERHANG),
  };
};

const kindOf = (grid: Element): BoardAddress['kind'] => {
  if (grid.matches('.vel-clustergrid')) return 'film';
  return grid.matches('.vel-reservesgrid') ? 'reserves' : 'shelf';
};

export type BoardDrop =
  | { kind: 'reorder'; shot: string; name: string; side: 'before' | 'after' }
  | { kind: 'transfer'; to: TransferTarget }
  | { kind: 'documentary'; place: DocumentaryPlace };

export interface DropPlace {
  /** What is marked as the target. */
  mark?: HTMLElement;
  caret?: DropCaret | null;
  drop: BoardDrop;
}

/** Null where the dragged clips cannot go. */
export const resolveBoardDrop = (
  element: Element | null,
  point: Point,
  dragged: BoardAddress[],
): DropPlace | null => {
  const sectionId = element ? sectionOf(element) : undefined;
  const [first] = dragged;
  if (!element || !sectionId || !first) return null;
  const isFilm = first.kind === 'film';
  const bar = element.closest<HTMLElement>(BAR);
  // The bar stands for its section's reserves, which shots of the film cannot join this way.
  if (bar)
    return isFilm
      ? null
      : { mark: bar, drop: { kind: 'transfer', to: { kind: 'reserves', sectionId } } };

  const grid = element.closest<HTMLElement>(GRIDS);
  if (!grid) return null;
  // Must come before the caret, which would be found over a tile as well.
  const swap = swapTarget(element, dragged);
  if (swap) return { mark: swap.tile, drop: { kind: 'transfer', to: swap.address } };
  const kind = kindOf(grid);
  const caret = findCaret(grid, point);
  if (isFilm) {
    // A shot of the film changes its order only within its own section.
    if (kind !== 'film' || first.sectionId !== sectionId || !caret) return null;
    const { side, address } = caret;
    return { caret, drop: { kind: 'reorder', shot: first.id, name: address.id, side } };
  }
  // No more clips than the film lacks here. Without the attribute the number is NaN, the
  // comparison is false and nothing is held back.
  if (kind === 'film' && dragged.length > Number(grid.dataset.filmMissing)) return null;
  const free = element.closest<HTMLElement>('.vel-missingshot');
  if (free) return { mark: free, drop: { kind: 'transfer', to: { kind, sectionId } } };
  // The side becomes the key, `beforeId` or `afterId`. An empty grid has no caret, and the clips
  // then go to the section without a neighbour.
  const place = caret && { [`${caret.side}Id`]: caret.address.id };
  return { caret, drop: { kind: 'transfer', to: { kind, sectionId, ...place } } };
};
