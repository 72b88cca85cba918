import {
  type ReadPiece,
  readBoxType,
  viewOf,
  walkFileBoxes,
} from '../../common/media/mp4-boxes.ts';
import { withPieces } from './read-pieces.ts';

type Look = (read: ReadPiece, size: number) => Promise<boolean>;

const isWholeMovie: Look = async (read, size) => {
  const found = new Set<string>();
  for await (const { type } of walkFileBoxes(read, { start: 0, end: size })) found.add(type);
  return found.has('moov') && found.has('mdat');
};

/** Told while a sound is being written, and for good of one that is too long to be counted there. */
const UNKNOWN = 0xff_ff_ff_ff;
/** What such a long sound begins with, up to its length. */
const LONG_HEADER = 28;

const isWholeWave: Look = async (read, size) => {
  const header = await read(0, LONG_HEADER);
  if (header?.length !== LONG_HEADER) return false;
  const view = viewOf(header);
  const told = view.getUint32(4, true);
  if (readBoxType(view, 0) === 'RIFF') return told !== UNKNOWN && told + 8 <= size;
  const isLong = readBoxType(view, 0) === 'RF64' && readBoxType(view, 12) === 'ds64';
  return isLong && Number(view.getBigUint64(20, true)) + 8 <= size;
};

/** Its end is not told anywhere. */
const hasMp3: Look = async (read) => {
  const start = await read(0, 3);
  return start?.length === 3 && (start[0] === 0xff || String.fromCharCode(...start) === 'ID3');
};

const isWholePicture: Look = async (read, size) => {
  if (size < 4) return false;
  const ends = [await read(0, 2), await read(size - 2, 2)];
  return ends.map((end) => end && viewOf(end).getUint16(0)).join() === [0xffd8, 0xffd9].join();
};

const LOOKS = new Map([
  ...['.mp4', '.mov'].map((ending): [string, Look] => [ending, isWholeMovie]),
  ['.wav', isWholeWave],
  ['.mp3', hasMp3],
  ['.jpg', isWholePicture],
]);

/**
 * Whether a file that was made here is still there, and all of it: a computer that loses its power leaves
 * the last ones cut off, empty or of zeros. Half of one can be made again, as one that is gone.
 */
export const isWholeMedia = async (path: string): Promise<boolean> => {
  const look = LOOKS.get(path.slice(path.lastIndexOf('.')).toLowerCase());
  return withPieces(path, look ?? (async () => true)).catch(() => false);
};
