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

interface Movie {
  walk: Walk;
  parts: Box[];
}

const partsOf = (walk: Walk, { content, end }: Box): Box[] => [...boxes(walk, content, end)];

/** The indexes of a file, wherever they lie. */
function* movies(path: string): Generator<Movie> {
  const file = openSync(path, 'r');
  try {
    const walk = { file, boxes: 0 };
    for (const top of boxes(walk, 0, fstatSync(file).size))
      if (top.type === 'moov') yield { walk, parts: partsOf(walk, top) };
  } finally {
    closeSync(file);
  }
}

/** Most of such a film stands in fragments behind, which its headers do not count. */
const isFragmented = ({ parts }: Movie): boolean => parts.some(({ type }) => type === 'mvex');

const headersIn = ({ walk, parts }: Movie, name: 'mvhd' | 'mdhd'): Buffer[] =>
  parts.filter(({ type }) => type === name).map(({ content }) => readAt(walk.file, content, 32));

/** Movies and their tracks write their lengths alike. */
const secondsIn = (movie: Movie, name: 'mvhd' | 'mdhd'): number | null => {
  for (const header of headersIn(movie, name)) {
    const isShort = header[0] === 0;
    const timeScale = header.readUInt32BE(isShort ? 12 : 20);
    const duration = isShort ? header.readUInt32BE(16) : wide(header, 24);
    if (timeScale > 0) return duration / timeScale;
  }
  return null;
};

/** Seconds, or null when no header tells them. Throws when the file cannot be opened. */
export const readMp4Duration = (path: string): number | null => {
  for (const movie of movies(path)) {
    if (isFragmented(movie)) return null;
    const seconds = secondsIn(movie, 'mvhd');
    if (seconds !== null) return seconds;
  }
  return null;
};

const isPicture = ({ walk, parts }: Movie): boolean =>
  parts.some(
    ({ type, content }) =>
      type === 'hdlr' && readAt(walk.file, content + 8, 4).toString('latin1') === 'vide',
  );

/**
 * Seconds of the first picture track alone, which a cut-off film's sound may outlast. Null when the
 * headers do not tell them; throws when the file cannot be opened.
 */
export const readMp4PictureDuration = (path: string): number | null => {
  for (const movie of movies(path)) {
    if (isFragmented(movie)) return null;
    const { walk, parts } = movie;
    const media = parts
      .filter(({ type }) => type === 'trak')
      .flatMap((track) => partsOf(walk, track))
      .filter(({ type }) => type === 'mdia')
      .map((box) => ({ walk, parts: partsOf(walk, box) }));
    const picture = media.find(isPicture);
    if (picture) return secondsIn(picture, 'mdhd');
  }
  return null;
};

/**
 * When the camera recorded the clip, in milliseconds since the epoch, whatever happened to the
 * file's own times since. Throws when the file cannot be opened.
 */
export const readMp4CreationTime = (path: string): number | null => {
  for (const movie of movies(path)) {
    const [header] = headersIn(movie, 'mvhd');
    if (!header) continue;
    const created = header[0] === 0 ? header.readUInt32BE(4) : wide(header, 4);
    return created > EPOCH_1904 ? (created - EPOCH_1904) * 1000 : null;
  }
  return null;
};
