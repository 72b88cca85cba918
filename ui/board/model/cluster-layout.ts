import type { Place } from '../../shared/place.ts';
import { DOCUMENTARY } from './shown-documentary.ts';

/** Where the sections lie on the board's plane, in its own pixels. */

export type Places = Record<string, Place>;

export const GRID_COLUMNS = 7;
export const GRID_TILE_WIDTH = 78;
export const GRID_TILE_HEIGHT = 54;
const GAP = 4;
/** Of an open section. */
export const GRID_WIDTH = GRID_COLUMNS * (GRID_TILE_WIDTH + GAP) - GAP;
export const BAR_WIDTH = 300;
export const BAR_STEP = BAR_WIDTH + 24;
const GRID_STEP = GRID_WIDTH + 56;
const BAR_HEIGHT = 38;
const BETWEEN_ROWS = 72;
const MOST_IN_ROW = 3;

const isPlace = (place: Partial<Place> | undefined): place is Place =>
  Number.isFinite(place?.x) && Number.isFinite(place?.y);

const isRow = (places: Places, ids: string[]): boolean =>
  ids.every((id, index) => places[id]?.x === index * BAR_STEP && places[id]?.y === 0);

/** Keeps what has a place and puts the others to the right of it. */
export const layoutBoardClusters = (places: Places, ids: string[]): Places => {
  // The documentary comes and goes with the rounds; the row of clusters has no gap.
  const sections = ids.filter((id) => id !== DOCUMENTARY);
  if ([sections, [DOCUMENTARY, ...sections]].some((row) => isRow(places, row)))
    return { ...places, ...overviewLayout(ids) };
  const known = Object.values(places).map(({ x }) => x);
  let next = Math.max(0, ...known.filter(Number.isFinite).map((x) => x + GRID_STEP));
  const laid = { ...places };
  for (const id of ids) {
    if (isPlace(places[id])) continue;
    laid[id] = { x: next, y: 0 };
    next += GRID_STEP;
  }
  return laid;
};

export const hasPlaces = (places: Places | undefined): places is Places =>
  Object.values(places ?? {}).some(isPlace);

/** Side by side, as bars. */
export const overviewLayout = (ids: string[]): Places =>
  Object.fromEntries(ids.map((id, index) => [id, { x: index * BAR_STEP, y: 0 }]));

export interface ClusterSize {
  id: string;
  /** Of its tiles. */
  count: number;
}

/** In rows, each as high as its tallest section. */
export const allOpenLayout = (clusters: ClusterSize[]): Places => {
  const places: Places = {};
  let y = 0;
  for (let first = 0; first < clusters.length; first += MOST_IN_ROW) {
    const row = clusters.slice(first, first + MOST_IN_ROW);
    row.forEach(({ id }, column) => {
      places[id] = { x: column * GRID_STEP, y };
    });
    const rows = row.map(({ count }) => Math.max(1, Math.ceil(count / GRID_COLUMNS)));
    y += BAR_HEIGHT + Math.max(...rows) * (GRID_TILE_HEIGHT + GAP) + BETWEEN_ROWS;
  }
  return places;
};

/**
 * Open sections stay in their rows when others come or go, or one gets more tiles. A section that went leaves
 * no place behind: another one lies there when an earlier round brings it back.
 */
export const keepInRows = (
  { positions, collapsed }: { positions: Places; collapsed: string[] },
  before: ClusterSize[],
  now: ClusterSize[],
): Places => {
  const rows = Object.entries(allOpenLayout(before));
  // A closed one that is alone lies where it would as an open one.
  const areInRows = rows.every(
    ([id, { x, y }]) => positions[id]?.x === x && positions[id]?.y === y && !collapsed.includes(id),
  );
  return rows.length > 0 && areInRows ? allOpenLayout(now) : positions;
};

/** An open section's film begins this far below its top; alone it hangs below the row of bars. */
const GRID_TOP = BAR_HEIGHT;
const GRID_TOP_ALONE = 162;

export interface ClusterShape {
  width: number;
  height: number;
  /** Of its film, from its own corner; null while it is collapsed. */
  grid: Place | null;
}

interface Cluster {
  count: number;
  isOpen: boolean;
  /** No other section is open. */
  isAlone: boolean;
  index: number;
  /** How many sections there are. */
  among: number;
}

const gridHeight = (count: number): number =>
  Math.max(1, Math.ceil(count / GRID_COLUMNS)) * (GRID_TILE_HEIGHT + GAP) - GAP;

export const clusterShape = ({ count, isOpen, isAlone, index, among }: Cluster): ClusterShape => {
  if (!isOpen) return { width: BAR_WIDTH, height: 32, grid: null };
  const height = gridHeight(count);
  if (!isAlone)
    return { width: GRID_WIDTH, height: GRID_TOP + height, grid: { x: 0, y: GRID_TOP } };
  const overview = Math.max(GRID_WIDTH, among * BAR_STEP - (BAR_STEP - BAR_WIDTH));
  const x = (overview - GRID_WIDTH) / 2 - index * BAR_STEP;
  return {
    width: BAR_WIDTH,
    height: GRID_TOP_ALONE + height,
    grid: { x, y: GRID_TOP_ALONE },
  };
};
