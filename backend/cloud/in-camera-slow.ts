/*
 * Finds out whether a clip was recorded faster than it plays, from the XML that the camera put
 * into the file's metadata boxes. The search walks the MP4 boxes, goes down into the containers,
 * decodes the payloads that may hold text and stops at the first one that says slow motion. One
 * search object is passed all the way down, so its limit on bytes holds for the whole file.
 */
import { type Range, type ReadPiece, walkFileBoxes } from '../../common/media/mp4-boxes.ts';
import { withPieces } from '../files/read-pieces.ts';

const MAX_PAYLOAD = 2 * 1024 * 1024;
const MAX_PAYLOADS = 4 * 1024 * 1024;
const MAX_DEPTH = 4;

const startTag = (text: string, name: string): string => {
  const start = text.search(new RegExp(`<${name}\\b`));
  // Without a match start is -1 and this search begins at 0, so the result counts only together
  // with the check of start below.
  const end = text.indexOf('>', start);
  return start < 0 || end < 0 ? '' : text.slice(start, end);
};

/**
 * Only one of the two groups matches, depending on the quotes; join writes the other, undefined,
 * as nothing.
 */
const attribute = (tag: string, name: string): string =>
  new RegExp(`\\b${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`).exec(tag)?.slice(1).join('') ?? '';

/**
 * '100p' gives 100. A rate without the p, such as '25', gives 0 and so fails the test for a
 * positive format.
 */
const rate = (text: string): number => Number(/^(\d+(?:\.\d+)?)p$/.exec(text)?.[1] ?? 0);

/** Whether a camera's own words say that it recorded faster than the clip plays. */
export const slowMotionFromMetadata = (text: string, playbackRate: number): boolean => {
  const frame = startTag(text, 'VideoFrame');
  const mode = attribute(startTag(text, 'RecordingMode'), 'type');
  const capture = rate(attribute(frame, 'captureFps'));
  const format = rate(attribute(frame, 'formatFps'));
  // With 25p stored and played, the capture rate must exceed 26.25: 100p passes, 26p does not.
  return (
    mode === 'slowAndQuickMotion' &&
    Number.isFinite(playbackRate) &&
    playbackRate > 0 &&
    format > 0 &&
    Math.abs(format - playbackRate) < 0.1 &&
    capture > format * 1.05
  );
};

interface Search {
  read: ReadPiece;
  playbackRate: number;
  /** Bytes of payloads that may still be read. */
  left: number;
}

const saysSlow = async (search: Search, { start, end }: Range): Promise<boolean> => {
  const length = end - start;
  // Too large a payload is skipped whole and costs nothing, so smaller ones after it can still be
  // read.
  if (length > MAX_PAYLOAD || length > search.left) return false;
  search.left -= length;
  const payload = await search.read(start, length);
  const text = new TextDecoder().decode(payload ?? undefined);
  return slowMotionFromMetadata(text, search.playbackRate);
};

const searchIn = async (search: Search, range: Range, depth = 0): Promise<boolean> => {
  if (depth > MAX_DEPTH) return false;
  for await (const box of walkFileBoxes(search.read, range)) {
    const { type } = box;
    if (type === 'moov' || type === 'udta') {
      if (await searchIn(search, box, depth + 1)) return true;
    } else if (type === 'meta' || type === 'uuid' || type === 'xml ') {
      if (await saysSlow(search, box)) return true;
    }
  }
  return false;
};

/**
 * Reads a camera file's metadata only, never its pictures; false when that does not tell. Rejects when
 * the file cannot be read.
 */
export const probeInCameraSlow = async (path: string, playbackRate: number): Promise<boolean> => {
  // Written so that NaN fails too. An unknown rate of 0, or 50 and more, is answered without
  // opening the file.
  if (!(playbackRate > 0 && playbackRate < 50)) return false;
  const look = (read: ReadPiece, size: number) =>
    searchIn({ read, playbackRate, left: MAX_PAYLOADS }, { start: 0, end: size });
  return withPieces(path, look);
};
