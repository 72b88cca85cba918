/**
 * The boxes of an MP4 or QuickTime file, of which most hold others.
 * The package mediabunny reads them too, but takes 15 times as long at least.
 */

export interface Box {
  type: string;
  /** Where its header begins. */
  at: number;
  /** Of its content. */
  start: number;
  end: number;
}

export type Range = Pick<Box, 'start' | 'end'>;

/** Answers less than it was asked for at the end of a file, and null when nothing can be had. */
export type ReadPiece = (offset: number, length: number) => Promise<Uint8Array | null>;

const LONGEST_HEADER = 16;
/** What `readClock` needs of a box. */
export const CLOCK_BYTES = 32;

export const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array): DataView =>
  new DataView(buffer, byteOffset, byteLength);

export const readBoxType = (view: DataView, offset: number): string =>
  String.fromCharCode(...[0, 1, 2, 3].map((index) => view.getUint8(offset + index)));

/** The box that begins at a place and whose header the view starts with; null for what is none. */
const readBox = (header: DataView, at: number, limit: number): Box | null => {
  if (header.byteLength < 8) return null;
  const told = header.getUint32(0);
  const isWide = told === 1;
  if (isWide && header.byteLength < LONGEST_HEADER) return null;
  const start = at + (isWide ? LONGEST_HEADER : 8);
  const size = isWide ? Number(header.getBigUint64(8)) : told;
  const end = size === 0 && !isWide ? limit : at + size;
  return end >= start && end <= limit ? { type: readBoxType(header, 4), at, start, end } : null;
};

/** The boxes of bytes in memory. */
export function* walkBoxes(view: DataView, { start, end }: Range): Generator<Box> {
  for (let at = start; at < end; ) {
    const length = Math.min(LONGEST_HEADER, end - at);
    const box = readBox(new DataView(view.buffer, view.byteOffset + at, length), at, end);
    if (!box) return;
    yield box;
    at = box.end;
  }
}

/** The boxes of a file, of which nothing but their headers is read. */
export async function* walkFileBoxes(read: ReadPiece, { start, end }: Range): AsyncGenerator<Box> {
  for (let at = start; at < end; ) {
    const header = await read(at, LONGEST_HEADER);
    const box = header && readBox(viewOf(header), at, end);
    if (!box) return;
    yield box;
    at = box.end;
  }
}

export const findBox = (view: DataView, parent: Range, type: string): Box | null => {
  for (const box of walkBoxes(view, parent)) if (box.type === type) return box;
  return null;
};

export interface Clock {
  /** Seconds since 1904. */
  created: number;
  /** Units a second. */
  timescale: number;
  duration: number;
}

/** What the headers of a movie (`mvhd`) and of one track's media (`mdhd`) both begin with. */
export const readClock = (view: DataView, { start }: Pick<Range, 'start'>): Clock => {
  const long = (offset: number): number => Number(view.getBigUint64(start + offset));
  const short = (offset: number): number => view.getUint32(start + offset);
  return view.getUint8(start) === 1
    ? { created: long(4), timescale: short(20), duration: long(24) }
    : { created: short(4), timescale: short(12), duration: short(16) };
};
