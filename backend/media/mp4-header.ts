import {
  type Box,
  CLOCK_BYTES,
  type ReadPiece,
  readBoxType,
  readClock,
  viewOf,
  walkFileBoxes,
} from '../../common/media/mp4-boxes.ts';
import { withPieces } from '../files/read-pieces.ts';
import type { BrightColours } from '../tools/bright-colours.ts';
import { extensionOf } from './serve-safe.ts';

/** What a clip's own headers tell, for which no program has to be started. */

/** Seconds between 1904, from which MP4 files count, and 1970. */
const EPOCH_1904 = 2_082_844_800;

/** A box with the boxes in it. */
interface Parent {
  read: ReadPiece;
  parts: Box[];
}

const openBox = async (read: ReadPiece, box: Box): Promise<Parent> => {
  const parts: Box[] = [];
  for await (const part of walkFileBoxes(read, box)) parts.push(part);
  return { read, parts };
};

const MP4_FAMILY = new Set(['mp4', 'mov', 'm4v']);

/**
 * Asks the file's indexes, wherever they lie, until one does not answer with undefined. Other files are
 * not opened: on a drive that went away each would keep a thread that reads files.
 */
const askMovies = async <T>(
  path: string,
  ask: (movie: Parent) => Promise<T | undefined>,
): Promise<T | null> => {
  if (!MP4_FAMILY.has(extensionOf(path))) return null;
  return withPieces(path, async (read, size) => {
    for await (const box of walkFileBoxes(read, { start: 0, end: size })) {
      const answer = box.type === 'moov' ? await ask(await openBox(read, box)) : undefined;
      if (answer !== undefined) return answer;
    }
    return null;
  });
};

const contentOf = async (
  { read, parts }: Parent,
  type: string,
  length: number,
): Promise<DataView | null> => {
  const box = parts.find((part) => part.type === type);
  if (!box) return null;
  const bytes = new Uint8Array(length);
  bytes.set((await read(box.start, length)) ?? []);
  return viewOf(bytes);
};

const clockIn = async (parent: Parent, type: 'mvhd' | 'mdhd') => {
  const header = await contentOf(parent, type, CLOCK_BYTES);
  return header && readClock(header, { start: 0 });
};

/** Undefined when the header does not tell them. */
const secondsIn = async (parent: Parent, type: 'mvhd' | 'mdhd'): Promise<number | undefined> => {
  const clock = await clockIn(parent, type);
  return clock?.timescale ? clock.duration / clock.timescale : undefined;
};

/** Most of such a film stands in fragments behind, which its headers do not count. */
const isFragmented = ({ parts }: Parent): boolean => parts.some(({ type }) => type === 'mvex');

/** Seconds, or null when no header tells them. Rejects when the file cannot be opened. */
export const readMp4Duration = (path: string): Promise<number | null> =>
  askMovies(path, async (movie) => (isFragmented(movie) ? null : secondsIn(movie, 'mvhd')));

/** The first track with pictures, and its media. */
const pictureTrackIn = async ({ read, parts }: Parent) => {
  for (const part of parts.filter(({ type }) => type === 'trak')) {
    const track = await openBox(read, part);
    const box = track.parts.find(({ type }) => type === 'mdia');
    const media = box && (await openBox(read, box));
    const handler = media && (await contentOf(media, 'hdlr', 12));
    if (handler && readBoxType(handler, 8) === 'vide') return { track, media };
  }
  return null;
};

const pictureIn = async (movie: Parent): Promise<Parent | null> =>
  (await pictureTrackIn(movie))?.media ?? null;

/**
 * Seconds of the first picture track alone, which a cut-off film's sound may outlast. Null when the
 * headers do not tell them; rejects when the file cannot be opened.
 */
export const readMp4PictureDuration = (path: string): Promise<number | null> =>
  askMovies(path, async (movie) => {
    if (isFragmented(movie)) return null;
    const picture = await pictureIn(movie);
    return picture ? ((await secondsIn(picture, 'mdhd')) ?? null) : undefined;
  });

/** Phones give each picture a length of its own; that of an hour's film is no quick read any more. */
const LONGEST_TABLE = 1 << 20;

/** A table about a track's pictures, whole. */
const tableOf = async (media: Parent, type: string): Promise<Uint8Array | null> => {
  let inside = media;
  for (const step of ['minf', 'stbl']) {
    const box = inside.parts.find((part) => part.type === step);
    if (!box) return null;
    inside = await openBox(media.read, box);
  }
  const box = inside.parts.find((part) => part.type === type);
  const size = box ? box.end - box.start : 0;
  const table = box && size <= LONGEST_TABLE && (await media.read(box.start, size));
  return table && table.length === size ? table : null;
};

/** How many pictures a track has, and how long they all are in its own units. */
const countPictures = async (media: Parent): Promise<{ count: number; length: number } | null> => {
  const table = await tableOf(media, 'stts');
  if (!table) return null;
  const view = viewOf(table);
  const sum = { count: 0, length: 0 };
  for (let at = 8; at + 8 <= table.length; at += 8) {
    const count = view.getUint32(at);
    sum.count += count;
    sum.length += count * view.getUint32(at + 4);
  }
  return sum;
};

/**
 * Pictures a second of the first picture track, on average. Null when the headers do not tell them;
 * rejects when the file cannot be opened.
 */
export const readMp4FrameRate = (path: string): Promise<number | null> =>
  askMovies(path, async (movie) => {
    if (isFragmented(movie)) return null;
    const picture = await pictureIn(movie);
    const clock = picture && (await clockIn(picture, 'mdhd'));
    const pictures = picture && (await countPictures(picture));
    return clock && pictures?.length ? (pictures.count * clock.timescale) / pictures.length : null;
  });

/** Where the matrix stands in a header; longer times move it on. */
const MATRIX = { mvhd: 36, tkhd: 40, moved: 12 };
/** Each picture as it is stored. */
const UNTURNED = [1 << 16, 0, 0, 0, 1 << 16, 0];

const isUnturned = async (parent: Parent, type: 'mvhd' | 'tkhd'): Promise<boolean> => {
  const start = MATRIX[type];
  const header = await contentOf(parent, type, start + MATRIX.moved + 4 * UNTURNED.length);
  const at = header?.getUint8(0) === 1 ? start + MATRIX.moved : start;
  return UNTURNED.every((value, index) => header?.getInt32(at + 4 * index) === value);
};

/** Whether the clip asks for its picture to be turned or mirrored; rejects when it cannot be opened. */
export const isMp4Turned = async (path: string): Promise<boolean> => {
  const isPlain = await askMovies(path, async (movie) => {
    const picture = await pictureTrackIn(movie);
    if (!picture) return undefined;
    return (await isUnturned(movie, 'mvhd')) && (await isUnturned(picture.track, 'tkhd'));
  });
  return isPlain !== true;
};

const BRIGHT: Record<number, BrightColours> = { 16: 'smpte2084', 18: 'arib-std-b67' };

/** Null for usual colours, and when the headers do not tell them; rejects when the file cannot be opened. */
export const readMp4BrightColours = (path: string): Promise<BrightColours | null> =>
  askMovies(path, async (movie) => {
    const picture = await pictureIn(movie);
    const table = Buffer.from((picture && (await tableOf(picture, 'stsd'))) ?? []);
    const at = table.indexOf('colrncl');
    return BRIGHT[at < 0 ? 0 : table.readUInt16BE(at + 10)] ?? null;
  });

/**
 * When the camera recorded the clip, in milliseconds since the epoch, whatever happened to the
 * file's own times since. Rejects when the file cannot be opened.
 */
export const readMp4CreationTime = (path: string): Promise<number | null> =>
  askMovies(path, async (movie) => {
    const clock = await clockIn(movie, 'mvhd');
    if (!clock) return undefined;
    return clock.created > EPOCH_1904 ? (clock.created - EPOCH_1904) * 1000 : null;
  });
