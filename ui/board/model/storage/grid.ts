import {
  type TileLayout,
  type TileShape,
  tilesHeight,
  tileTop,
} from '../../../media/tiles/model/tile-layout.ts';

/** From which width of the panel's inside on there are so many columns, from the second one. */
const COLUMNS_FROM = [246, 372, 498, 624, 750, 876, 1002];

export const storageColumns = (width: number): number =>
  1 + COLUMNS_FROM.filter((from) => width >= from).length;

/** Beside the cards: margins, and what scrolls them. */
const MARGINS = 24;

/** How the panel's cards lie. */
export const STORAGE_TILES: TileShape = {
  ...{ least: 120, gap: 6, aspect: 9 / 16 },
  columns: (width) => storageColumns(width + MARGINS),
};

/** Blank space around the cards that lets any of them lie in the middle of a stretch so high. */
export const spaceAround = (
  layout: TileLayout,
  count: number,
  { place, height }: { place: number; height: number },
): { above: number; below: number } => {
  const centre = tileTop(layout, place) + layout.tileHeight / 2;
  return {
    above: Math.max(0, height / 2 - centre),
    below: Math.max(0, height / 2 - (tilesHeight(layout, count) - centre)),
  };
};
