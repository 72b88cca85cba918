import { LOST_AFTER_MS, runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import { breathe } from '../work/breathe.ts';
import { type Look, lookOf } from './stills.ts';

/** Three ranges a sheet, one a row, three stills each, under a caption bar. */
const ROWS = 3;
const COLUMNS = 3;
const CELL_WIDTH = 640;
const CELL_HEIGHT = 400;
const SHEET_WIDTH = COLUMNS * CELL_WIDTH;
const SHEET_BYTES = SHEET_WIDTH * ROWS * CELL_HEIGHT * 3;

// The middle of a cell: clear of the caption and of the bars beside upright or wide pictures.
const MIDDLE = { left: 212, top: 60, width: 216, height: 312 };
const TILE = 36;

export type Still = Look & {
  /** Mean red, green and blue of a coarse grid of tiles, 0 to 1 each. */
  tiles: number[];
};

const readStill = (sheet: Buffer, row: number, column: number): Still => {
  const { width, height } = MIDDLE;
  const values = new Uint8Array(width * height);
  const across = width / TILE;
  const tiles = new Float64Array(across * Math.floor(height / TILE) * 3);
  for (let y = 0; y < height; y++) {
    const line = (row * CELL_HEIGHT + MIDDLE.top + y) * SHEET_WIDTH;
    for (let x = 0; x < width; x++) {
      const at = (line + column * CELL_WIDTH + MIDDLE.left + x) * 3;
      const red = sheet[at] as number;
      const green = sheet[at + 1] as number;
      const blue = sheet[at + 2] as number;
      values[y * width + x] = 0.299 * red + 0.587 * green + 0.114 * blue;
      const tile = (Math.floor(y / TILE) * across + Math.floor(x / TILE)) * 3;
      if (tile + 2 >= tiles.length) continue;
      (tiles[tile] as number) += red;
      (tiles[tile + 1] as number) += green;
      (tiles[tile + 2] as number) += blue;
    }
  }
  const scale = 255 * TILE * TILE;
  return { ...lookOf({ values, width, height }), tiles: Array.from(tiles, (sum) => sum / scale) };
};

/** The stills of each range on a sheet, empty rows included. */
export const readSheet = async (path: string, signal: AbortSignal): Promise<Still[][]> => {
  const { output: sheet } = await runFFmpeg({
    inputs: [{ file: path }],
    output: [
      ...['-frames:v', '1', '-vf', `scale=${SHEET_WIDTH}:${ROWS * CELL_HEIGHT}`],
      ...['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'],
    ],
    signal,
    timeoutMs: LOST_AFTER_MS,
  });
  if (sheet.length !== SHEET_BYTES) throw new Error('A contact sheet could not be read.');
  const ranges: Still[][] = [];
  for (let row = 0; row < ROWS; row++) {
    ranges.push(Array.from({ length: COLUMNS }, (_, column) => readStill(sheet, row, column)));
    await breathe();
  }
  return ranges;
};
