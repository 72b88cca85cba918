import { desktopBridge } from '../../ui/bridge.ts';
import { renderContactSheets } from '../../ui/veloran/scans/contact-sheets.ts';

/** Runs in a page: the stills of footage on their contact sheets, to be compared with each other. */

const CELL = { width: 640, height: 400 };
const CAPTION = 36;
/** Sides of the squares that are compared; both pictures are compressed. */
const PATCH = 40;

const pixelsOf = async (jpeg: Uint8Array<ArrayBuffer>) => {
  const image = await createImageBitmap(new Blob([jpeg]));
  const pen = new OffscreenCanvas(image.width, image.height).getContext('2d');
  if (!pen) throw new Error('No canvas');
  pen.drawImage(image, 0, 0);
  return {
    size: [image.width, image.height],
    /** Mean colour of a square. */
    at: (x: number, y: number, side = PATCH): number[] => {
      const { data } = pen.getImageData(x, y, side, side);
      const sums = [0, 0, 0];
      for (let pixel = 0; pixel < data.length; pixel += 4)
        for (const channel of [0, 1, 2])
          sums[channel] = (sums[channel] ?? 0) + (data[pixel + channel] ?? 0);
      return sums.map((sum) => sum / side ** 2);
    },
  };
};

const isSame = (one: number[], other: number[]): boolean =>
  one.every((value, channel) => Math.abs(value - (other[channel] ?? 0)) < 12);

const readStill = async (path: string): Promise<Uint8Array<ArrayBuffer>> => {
  const { size = 0 } = (await desktopBridge()?.statFile(path)) ?? {};
  return (await desktopBridge()?.readFileChunk(path, 0, size)) ?? new Uint8Array();
};

const extract = async (paths: string[]) => {
  const found = await desktopBridge()?.dupExtractFrames(
    paths.map((path) => ({ path, name: path })),
  );
  if (!found?.ok) throw new Error(found?.error);
  return found;
};

const scanning = {
  /** Each cell that does not show its still, or has no caption; and the sheets' sizes. */
  compare: async (paths: string[]) => {
    const { plan, thumbs } = await extract(paths);
    const wrong: string[] = [];
    const sizes: number[][] = [];
    for await (const sheet of renderContactSheets(plan, thumbs)) {
      const drawn = await pixelsOf(sheet);
      const units = plan.slice(sizes.length * 3, sizes.length * 3 + 3);
      sizes.push(drawn.size);
      for (const [row, { id }] of units.entries())
        for (const [column, path] of (thumbs[id] ?? []).entries()) {
          const still = await pixelsOf(await readStill(path));
          const [x, y] = [column * CELL.width, row * CELL.height];
          const [inX, inY] = [CELL.width / 2, CELL.height / 4];
          const [red = 0, , blue = 0] = drawn.at(x, y, CAPTION);
          if (!isSame(drawn.at(x + inX, y + inY), still.at(inX, inY)) || red - blue < 20)
            wrong.push(`unit ${id}, still ${column}`);
        }
    }
    return { wrong, sizes };
  },

  /** All that a scan of so many sheets does in the page, but for its calls to the service. */
  draw: async (paths: string[], count: number): Promise<void> => {
    const { plan, thumbs } = await extract(paths);
    const units = Array.from({ length: count * 3 }, (_unit, index) => plan[index % plan.length]);
    let sheets = 0;
    for await (const sheet of renderContactSheets(units as typeof plan, thumbs))
      await desktopBridge()?.dupWriteSheet(sheet, ++sheets);
  },
};

declare global {
  interface Window {
    scanning: typeof scanning;
  }
}

window.scanning = scanning;
