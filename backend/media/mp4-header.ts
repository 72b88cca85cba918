import { closeSync, fstatSync, openSync, readSync } from 'node:fs';

/** Seconds between 1904, from which MP4 files count, and 1970. */
const EPOCH_1904 = 2_082_844_800;

/** The back-end waits for the walk: a damaged file may seem to hold millions. */
const MAX_BOXES = 10_000;

interface Walk {
  file: number;
  boxes: number;
}

interface Box {
  type: string;
  content: number;
  end: number;
}

const readAt = (file: number, position: number, length: number): Buffer => {
  const bytes = Buffer.alloc(length);
  readSync(file, bytes, 0, length, position);
  return bytes;
};

const wide = (bytes: Buffer, at: number): number =>
  bytes.readUInt32BE(at) * 2 ** 32 + bytes.readUInt32BE(at + 4);

function* boxes(walk: Walk, from: number, to: number): Generator<Box> {
  let offset = from;
  while (offset < to - 8 && ++walk.boxes <= MAX_BOXES) {
    const header = readAt(walk.file, offset, 16);
    const isWide = header.readUInt32BE(0) === 1;
    const size = isWide ? wide(header, 8) : header.readUInt32BE(0);
    const headerSize = isWide ? 16 : 8;
    // A box that does not even hold its header: nothing behind it can be trusted.
    if (size < headerSize) return;
    const type = header.toString('latin1', 4, 8);
    yield { type, content: offset + headerSize, end: offset + size };
    offset += size;
  }
}

interface MovieHeader {
  header: Buffer;
  /** Most of the film stands in fragments behind, which the header does not count. */
  isFragmented: boolean;
}

/** The movie headers of a file, wherever its index lies. */
function* movieHeaders(path: string): Generator<MovieHeader> {
  const file = openSync(path, 'r');
  try {
    const walk = { file, boxes: 0 };
    for (const top of boxes(walk, 0, fstatSync(file).size)) {
      if (top.type !== 'moov') continue;
      const parts = [...boxes(walk, top.content, top.end)];
      const isFragmented = parts.some(({ type }) => type === 'mvex');
      for (const { type, content } of parts)
        if (type === 'mvhd') yield { header: readAt(file, content, 32), isFragmented };
    }
  } finally {
    closeSync(file);
  }
}

/** Seconds, or null when no header tells them. Throws when the file cannot be opened. */
export const readMp4Duration = (path: string): number | null => {
  for (const { header, isFragmented } of movieHeaders(path)) {
    if (isFragmented) return null;
    const isShort = header[0] === 0;
    const timeScale = header.readUInt32BE(isShort ? 12 : 20);
    const duration = isShort ? header.readUInt32BE(16) : wide(header, 24);
    if (timeScale > 0) return duration / timeScale;
  }
  return null;
};

/**
 * When the camera recorded the clip, in milliseconds since the epoch, whatever happened to the
 * file's own times since. Throws when the file cannot be opened.
 */
export const readMp4CreationTime = (path: string): number | null => {
  for (const { header } of movieHeaders(path)) {
    const created = header[0] === 0 ? header.readUInt32BE(4) : wide(header, 4);
    return created > EPOCH_1904 ? (created - EPOCH_1904) * 1000 : null;
  }
  return null;
};
