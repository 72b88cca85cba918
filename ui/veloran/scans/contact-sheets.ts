import type { DupScanUnit } from '../../../common/bridge/scans.ts';
import { desktopBridge } from '../../bridge.ts';

/** Stills of the footage, three clips to a sheet and three moments to a clip. */

const CELL = { width: 640, height: 400 };
const PER_SHEET = 3;
const CAPTION_HEIGHT = 36;
const LARGEST_STILL = 64 * 1024 * 1024;

const readPreviewImage = async (path: string): Promise<ImageBitmap> => {
  const bridge = desktopBridge();
  const size = (await bridge?.statFile(path))?.size ?? 0;
  if (!bridge || size <= 0 || size > LARGEST_STILL) throw new Error('Unreadable footage preview');
  const bytes = await bridge.readFileChunk(path, 0, size);
  if (bytes?.length !== size) throw new Error('Incomplete footage preview');
  try {
    return await createImageBitmap(new Blob([bytes], { type: 'image/jpeg' }));
  } catch {
    throw new Error('Unreadable footage preview');
  }
};

const caption = ({ id, isLong }: DupScanUnit, time: number): string =>
  `SHOT #${id} | ${isLong ? 'RANGE' : 'FULL FILE'} | t=${time.toFixed(2)}s`;

const drawSheet = async (units: DupScanUnit[], stills: Record<number, string[]>): Promise<Blob> => {
  const canvas = new OffscreenCanvas(CELL.width * 3, CELL.height * PER_SHEET);
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('sheet render failed');
  pen.fillStyle = '#0c0c0c';
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.font = 'bold 20px sans-serif';
  for (const [row, unit] of units.entries()) {
    const paths = stills[unit.id] ?? [];
    if (paths.length !== 3 || paths.some((path) => !path))
      throw new Error('Incomplete footage previews');
    for (const [column, path] of paths.entries()) {
      const [x, y] = [column * CELL.width, row * CELL.height];
      const image = await readPreviewImage(path);
      pen.drawImage(image, x, y, CELL.width, CELL.height);
      image.close();
      pen.fillStyle = '#000';
      pen.fillRect(x, y, CELL.width, CAPTION_HEIGHT);
      pen.fillStyle = '#ffdc00';
      pen.fillText(caption(unit, unit.timestamps[column] ?? 0), x + 8, y + 25);
    }
  }
  try {
    return await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.88 });
  } catch {
    throw new Error('sheet render failed');
  }
};

export const sheetCount = (units: unknown[]): number => Math.ceil(units.length / PER_SHEET);

/** One sheet after the other, so that only one is in memory. */
export async function* renderContactSheets(
  units: DupScanUnit[],
  stills: Record<number, string[]>,
): AsyncGenerator<Blob> {
  for (let first = 0; first < units.length; first += PER_SHEET)
    yield await drawSheet(units.slice(first, first + PER_SHEET), stills);
}

/** Bytes as the back-end's writer takes them. */
export const toBase64 = async (sheet: Blob): Promise<string> => {
  const reader = new FileReader();
  return new Promise((resolve, reject) => {
    reader.onerror = () => reject(new Error('sheet render failed'));
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '');
    reader.readAsDataURL(sheet);
  });
};
