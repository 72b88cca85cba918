/*
 * Turns the stills of scan units into contact sheets, one sheet per turn of an async generator.
 * The stills of a sheet are read over the desktop bridge, paired with captions and handed to a
 * worker that draws them. A still that is missing, too large or cut short throws, and that ends
 * the whole generator rather than leaving a gap in a sheet.
 */
import type { Bytes } from '../../../common/bridge/media.ts';
import type { DupScanUnit } from '../../../common/bridge/scans.ts';
import { desktopBridge } from '../../bridge.ts';
import { createWorkerDesk } from '../../shared/worker-desk.ts';
import type { SheetCell } from './drawing-worker.ts';
import DrawingWorker from './drawing-worker.ts?worker&inline';

/** Stills of the footage, three clips to a sheet and three moments to a clip. */

const PER_SHEET = 3;
const LARGEST_STILL = 64 * 1024 * 1024;

const askWorker = createWorkerDesk<SheetCell[][], Bytes>(
  () => new DrawingWorker(),
  'sheet render failed',
);

const drawSheet = (rows: SheetCell[][]): Promise<Bytes> =>
  askWorker(
    rows,
    rows.flat().map(({ still }) => still.buffer),
  );

const readStill = async (path: string): Promise<Bytes> => {
  const bridge = desktopBridge();
  const size = (await bridge?.statFile(path))?.size ?? 0;
  if (!bridge || size <= 0 || size > LARGEST_STILL) throw new Error('Unreadable footage preview');
  const bytes = await bridge.readFileChunk(path, 0, size);
  // The size was asked for before the reading, so a shorter or missing reply is refused here
  // instead of reaching the worker as a broken picture.
  if (bytes?.length !== size) throw new Error('Incomplete footage preview');
  // What comes over the bridge may be a part of a larger message.
  return bytes.slice();
};

const captionOf = ({ id, isLong }: DupScanUnit, time: number): string =>
  `SHOT #${id} | ${isLong ? 'RANGE' : 'FULL FILE'} | t=${time.toFixed(2)}s`;

const readRow = (unit: DupScanUnit, paths: string[] = []): Promise<SheetCell[]> => {
  // The sheet has three columns, and each path is matched by its place to a timestamp of the unit.
  if (paths.length !== 3 || paths.some((path) => !path))
    throw new Error('Incomplete footage previews');
  return Promise.all(
    paths.map(async (path, index) => ({
      caption: captionOf(unit, unit.timestamps[index] ?? 0),
      still: await readStill(path),
    })),
  );
};

export const sheetCount = (units: unknown[]): number => Math.ceil(units.length / PER_SHEET);

/** JPEG pictures, one after the other, so that only one is in memory. */
export async function* renderContactSheets(
  units: DupScanUnit[],
  stills: Record<number, string[]>,
): AsyncGenerator<Bytes> {
  // Seven units give sheets that start at 0, 3 and 6, the last with a single row; sheetCount says
  // 3 as well.
  for (let first = 0; first < units.length; first += PER_SHEET) {
    const shown = units.slice(first, first + PER_SHEET);
    yield await drawSheet(await Promise.all(shown.map((unit) => readRow(unit, stills[unit.id]))));
  }
}
