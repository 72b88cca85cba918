import type { TranscriptCardPosition } from '../../../../../common/films/script.ts';
import type { Edge } from '../../../../kit/monitor/model/viewer-geometry.ts';
import { clamp } from '../../../../shared/clamp.ts';
import type { Place } from '../../../../shared/place.ts';

/** Where the cards lie on their board, and how large they are; all in pixels. */

export interface CardRect extends TranscriptCardPosition {
  width: number;
  height: number;
}

export interface BoardSize {
  width: number;
  height: number;
  columns: number;
  columnWidth: number;
}

const GAP = 14;
const LEAST_WIDTH = 220;
const LEAST_HEIGHT = 144;
const MOST = 800;
/** A whole card is seen in the window as it opens, with its buttons. */
const USUAL_HEIGHT = 236;
const ROW = USUAL_HEIGHT + GAP;
/** Of a card's text: its margins and buttons, a line, and what most letters need. */
const [AROUND, LINE, LETTER] = [96, 21, 6.5];
/** So much of a card can always be taken hold of. */
const KEPT = { width: 120, height: 64 };

export const boardSize = (width: number, files: number): BoardSize => {
  const columns = width <= 540 ? 1 : width <= 860 ? 2 : 3;
  return {
    width,
    height: Math.max(814, Math.ceil(files / columns) * ROW),
    columns,
    columnWidth: Math.max(LEAST_WIDTH, (width - GAP * (columns - 1)) / columns),
  };
};

/** As high as its text, and no higher than a card usually is. */
export const heightForText = (text: string, { columnWidth }: BoardSize): number => {
  const lettersInLine = (columnWidth - 36) / LETTER;
  const lines = text
    .split('\n')
    .reduce((sum, { length }) => sum + Math.max(1, Math.ceil(length / lettersInLine)), 0);
  return clamp(AROUND + lines * LINE, LEAST_HEIGHT, USUAL_HEIGHT);
};

/** The place of a file that was not moved. */
export const gridPoint = (slot: number, { columns, columnWidth }: BoardSize): Place => ({
  x: (slot % columns) * (columnWidth + GAP),
  y: Math.floor(slot / columns) * ROW,
});

export const clampCardRect = (
  rect: TranscriptCardPosition,
  { width: boardWidth, height: boardHeight, columnWidth }: Omit<BoardSize, 'columns'>,
): CardRect => {
  const width = Math.min(MOST, rect.width || columnWidth);
  const height = Math.min(MOST, rect.height || USUAL_HEIGHT);
  const kept = Math.min(KEPT.width, width, boardWidth);
  return {
    ...rect,
    x: clamp(rect.x, kept - width, boardWidth - kept),
    y: clamp(rect.y, 0, boardHeight - Math.min(KEPT.height, boardHeight)),
    width,
    height,
  };
};

/** Where and as it was put, or else its place in the grid. */
export const cardRect = (
  saved: TranscriptCardPosition | undefined,
  slot: number,
  size: BoardSize,
  height = USUAL_HEIGHT,
): CardRect => {
  const isPlaced = Number.isFinite(saved?.x) && Number.isFinite(saved?.y);
  const place = isPlaced ? {} : gridPoint(slot, size);
  return clampCardRect({ x: 0, y: 0, height, ...saved, ...place }, size);
};

export const movedCard = (rect: CardRect, travel: Place): CardRect => ({
  ...rect,
  x: rect.x + travel.x,
  y: Math.max(0, rect.y + travel.y),
});

/** After an edge or a corner was pulled; the opposite side stays. */
export const pulledCard = (rect: CardRect, travel: Place, edge: Edge): CardRect => {
  const { x, y, width, height } = rect;
  const next = { ...rect };
  if (edge.includes('e')) next.width = clamp(width + travel.x, LEAST_WIDTH, MOST);
  if (edge.includes('w')) {
    next.width = Math.min(MOST, width + x, Math.max(LEAST_WIDTH, width - travel.x));
    next.x = x + width - next.width;
  }
  if (edge.includes('s')) next.height = clamp(height + travel.y, LEAST_HEIGHT, MOST);
  if (edge.includes('n')) {
    next.height = Math.min(MOST, height + y, Math.max(LEAST_HEIGHT, height - travel.y));
    next.y = y + height - next.height;
  }
  return next;
};

/** What holds all cards that are shown. */
export const contentSize = (cards: { rect: CardRect }[], { width }: BoardSize) => ({
  width: Math.max(width, ...cards.map(({ rect }) => rect.x + rect.width)),
  height: Math.max(660, ...cards.map(({ rect }) => rect.y + rect.height + GAP)),
});
