/** How the panel's cards lie: thousands of them, of which only those in sight are drawn. */

const GAP = 6;
/** From which width of the panel's inside on there are so many columns, from the second one. */
const COLUMNS_FROM = [246, 372, 498, 624, 750, 876, 1002];
/** Height of a card by its width. */
const ASPECT = 10 / 16;

export const storageColumns = (width: number): number =>
  1 + COLUMNS_FROM.filter((from) => width >= from).length;

export interface StorageGrid {
  columns: number;
  /** Of a card; the gap comes after it. */
  width: number;
  height: number;
}

/** `inner` is what the cards have, without the margins of the panel's inside. */
export const storageGrid = (columns: number, inner: number): StorageGrid => {
  const width = Math.max(1, (inner - GAP * (columns - 1)) / columns);
  return { columns, width, height: width * ASPECT };
};

export const rowsOf = ({ columns }: StorageGrid, count: number): number =>
  Math.ceil(count / columns);

export const gridHeight = (grid: StorageGrid, count: number): number =>
  Math.max(0, rowsOf(grid, count) * (grid.height + GAP) - GAP);

export const cardTop = ({ columns, height }: StorageGrid, index: number): number =>
  Math.floor(index / columns) * (height + GAP);

/** Indexes of the cards that a stretch of the grid's height touches. */
export const cardsWithin = (
  { columns, height }: StorageGrid,
  count: number,
  [top, bottom]: [top: number, bottom: number],
): { first: number; end: number } => {
  const step = height + GAP;
  const first = Math.max(0, Math.floor((top + GAP) / step));
  const end = Math.max(first, Math.ceil(bottom / step));
  return { first: Math.min(count, first * columns), end: Math.min(count, end * columns) };
};

export interface Box {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** Indexes of the cards that a box on the grid overlaps. */
export const cardsInBox = (grid: StorageGrid, count: number, box: Box): number[] => {
  const { first, end } = cardsWithin(grid, count, [box.top, box.bottom]);
  const { columns, width } = grid;
  const found: number[] = [];
  for (let index = first; index < end; index++) {
    const left = (index % columns) * (width + GAP);
    if (left < box.right && left + width > box.left) found.push(index);
  }
  return found;
};

/** Blank space around the cards that lets any of them lie in the middle of a stretch so high. */
export const spaceAround = (
  grid: StorageGrid,
  count: number,
  { index, height }: { index: number; height: number },
): { above: number; below: number } => {
  const centre = cardTop(grid, index) + grid.height / 2;
  return {
    above: Math.max(0, height / 2 - centre),
    below: Math.max(0, height / 2 - (gridHeight(grid, count) - centre)),
  };
};
