import type { Bytes } from '../../../common/bridge/media.ts';
import { serveOrders } from '../../shared/worker-desk.ts';

/** Draws contact sheets beside the page: pictures of this size would hold it up. */

/** A moment of a clip, as a row of the sheet shows it. */
export interface SheetCell {
  caption: string;
  /** A JPEG picture. */
  still: Bytes;
}

const CELL = { width: 640, height: 400 };
const CELLS_A_SIDE = 3;
const CAPTION_HEIGHT = 36;

const readStill = async (still: Bytes): Promise<ImageBitmap> => {
  try {
    return await createImageBitmap(new Blob([still], { type: 'image/jpeg' }));
  } catch {
    throw new Error('Unreadable footage preview');
  }
};

/** The sheet as a JPEG picture. */
const drawSheet = async (rows: SheetCell[][]): Promise<Bytes> => {
  const canvas = new OffscreenCanvas(CELL.width * CELLS_A_SIDE, CELL.height * CELLS_A_SIDE);
  // Graphics hardware would only have to hand the picture back.
  const pen = canvas.getContext('2d', { willReadFrequently: true });
  if (!pen) throw new Error('sheet render failed');
  pen.fillStyle = '#0c0c0c';
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.font = 'bold 20px sans-serif';
  for (const [row, cells] of rows.entries()) {
    for (const [column, { caption, still }] of cells.entries()) {
      const [x, y] = [column * CELL.width, row * CELL.height];
      const image = await readStill(still);
      pen.drawImage(image, x, y, CELL.width, CELL.height);
      image.close();
      pen.fillStyle = '#000';
      pen.fillRect(x, y, CELL.width, CAPTION_HEIGHT);
      pen.fillStyle = '#ffdc00';
      pen.fillText(caption, x + 8, y + 25);
    }
  }
  try {
    const sheet = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.88 });
    return new Uint8Array(await sheet.arrayBuffer());
  } catch {
    throw new Error('sheet render failed');
  }
};

serveOrders(drawSheet, (picture) => [picture.buffer]);
