/** Where the tiles of a grid lie: of thousands only those in sight are drawn. */

/** How tiles of one kind are laid side by side. Lengths are pixels. */
export interface TileShape {
  /** As many columns as fit are made of tiles at least so wide. */
  least: number;
  gap: number;
  /** Between two rows, where it is not that between two columns. */
  rowGap?: number;
  /** Height of a picture by its width. */
  aspect: number;
  /** Height of the words under a picture. */
  caption?: number;
  /** For a grid so wide, where the number of columns has a rule of its own. */
  columns?(width: number): number;
}

export interface TileLayout {
  columns: number;
  /** Whole pixels: tiles that stay must not move by a fraction, or all are painted anew. */
  tileHeight: number;
  /** From one tile's left edge to the next one's. */
  stepX: number;
  stepY: number;
  gap: number;
  rowGap: number;
}

export const layOutTiles = (shape: TileShape, width: number): TileLayout => {
  const { least, gap, rowGap = gap, aspect, caption = 0 } = shape;
  const fitting = Math.floor((width + gap) / (least + gap));
  const columns = Math.max(1, shape.columns?.(width) ?? fitting);
  const tileWidth = Math.max(1, (width - gap * (columns - 1)) / columns);
  const tileHeight = Math.round(tileWidth * aspect) + caption;
  return {
    ...{ columns, tileHeight, gap, rowGap },
    stepX: tileWidth + gap,
    stepY: tileHeight + rowGap,
  };
};

export const tileTop = ({ columns, stepY }: TileLayout, place: number): number =>
  Math.floor(place / columns) * stepY;

export const tilesHeight = ({ columns, stepY, rowGap }: TileLayout, count: number): number =>
  Math.max(0, Math.ceil(count / columns) * stepY - rowGap);

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** The places of the tiles that a box overlaps, drawn or not; it is measured from the first one's corner. */
export const tilesInBox = (layout: TileLayout, count: number, box: Box): number[] => {
  const { columns, stepX, stepY, gap, rowGap } = layout;
  const first = Math.max(0, Math.floor((box.top + rowGap) / stepY)) * columns;
  const end = Math.min(count, Math.ceil(box.bottom / stepY) * columns);
  const found: number[] = [];
  for (let place = first; place < end; place++) {
    const left = (place % columns) * stepX;
    if (left < box.right && left + stepX - gap > box.left) found.push(place);
  }
  return found;
};

/** An item of a list whose items take several tiles, or none. */
export interface TileEntry<Item> {
  item: Item;
  /** In the whole list. */
  index: number;
  /** The place of its first tile. */
  at: number;
  size: number;
}

/** Tells which items are shown when only wanted ones are to be: all of them, where none is wanted. */
export const shownAmong = <Item>(
  items: Item[],
  isWanted: ((item: Item) => boolean) | null,
): ((item: Item) => boolean) => (isWanted && items.some(isWanted) ? isWanted : () => true);

export const tileEntries = <Item>(
  items: Item[],
  sizeOf: (item: Item) => number,
): TileEntry<Item>[] => {
  const entries: TileEntry<Item>[] = [];
  let at = 0;
  for (const [index, item] of items.entries()) {
    const size = sizeOf(item);
    if (size > 0) entries.push({ item, index, at, size });
    at += size;
  }
  return entries;
};

/** How many tiles there are. */
export const tilesOf = (entries: TileEntry<unknown>[]): number => {
  const last = entries.at(-1);
  return last ? last.at + last.size : 0;
};

/** The cards of footage pools. */
export const CLIP_TILES: TileShape = { least: 155, gap: 6, aspect: 9 / 16 };

/** The clips whose cards a box touches, in a pool so wide. */
export const clipsInBox = (
  entries: TileEntry<{ id: number }>[],
  width: number,
  box: Box,
): Set<number> => {
  const touched = new Set(tilesInBox(layOutTiles(CLIP_TILES, width), tilesOf(entries), box));
  return new Set(entries.flatMap(({ at, item }) => (touched.has(at) ? item.id : [])));
};
