/** Boxes of the MP4 and QuickTime container, read from bytes in memory. */
export interface BoxBody {
  start: number;
  end: number;
}

/**
 * `end` is the first byte behind the box; `bodyStart` lies 8 or 16 bytes after `boxStart`, by the
 * length of the header.
 */
type VisitBox = (type: string, bodyStart: number, end: number, boxStart: number) => void;

export const boxType = (view: DataView, offset: number): string =>
  String.fromCharCode(
    view.getUint8(offset),
    view.getUint8(offset + 1),
    view.getUint8(offset + 2),
    view.getUint8(offset + 3),
  );

export const walkBoxes = (view: DataView, start: number, end: number, visit: VisitBox): void => {
  let offset = start;
  while (offset + 8 <= end) {
    let size = view.getUint32(offset);
    let header = 8;
    // A size of 1 means that the real one follows the type in 64 bits; 0 means that the box
    // reaches to the end.
    if (size === 1) {
      size = Number(view.getBigUint64(offset + 8));
      header = 16;
    } else if (size === 0) {
      size = end - offset;
    }
    // A size smaller than its own header could keep the loop in place. The walk ends quietly here,
    // and boxes visited before still count.
    if (size < header || offset + size > end) return;
    visit(boxType(view, offset + 4), offset + header, offset + size, offset);
    offset += size;
  }
};

export const findBox = (
  view: DataView,
  start: number,
  end: number,
  wanted: string,
): BoxBody | null => {
  let found: BoxBody | null = null;
  walkBoxes(view, start, end, (type, bodyStart, boxEnd) => {
    // The first box of a type wins, though the walk goes on through the rest.
    if (type === wanted) found ??= { start: bodyStart, end: boxEnd };
  });
  return found;
};

export const requiredBox = (view: DataView, parent: BoxBody, type: string): BoxBody => {
  const box = findBox(view, parent.start, parent.end, type);
  if (!box) throw new Error(`no ${type} box`);
  return box;
};

/**
 * One byte of version and three of flags share a number: 0x01000003 is version 1 with flags 3.
 */
export const readFullBoxHeader = (view: DataView, offset: number) => ({
  version: view.getUint8(offset),
  flags: view.getUint32(offset) & 0xffffff,
  body: offset + 4,
});
