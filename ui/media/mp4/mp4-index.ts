import type { FileStamp } from '../../../common/bridge/media.ts';
import { type ReadPiece, walkFileBoxes } from '../../../common/media/mp4-boxes.ts';
import { desktopBridge } from '../../bridge.ts';
import { type Mp4VideoTrack, parseMoov } from './mp4-track.ts';

/** The most that is read from a file at once: its index, or the samples of one decode. */
export const MAX_MP4_READ_BYTES = 48 * 1024 * 1024;

const MP4_INDEX_CACHE_SIZE = 12;
const MAX_TOP_LEVEL_BOXES = 64;

interface KnownIndex extends FileStamp {
  track: Mp4VideoTrack;
}

/** Least recently used first. */
const indexes = new Map<string, KnownIndex>();

const readMp4Index = async (
  path: string,
  fileSize: number,
  isWanted: () => boolean,
): Promise<Mp4VideoTrack | null> => {
  const read = async (offset: number, length: number) =>
    isWanted() ? ((await desktopBridge()?.readFileChunk(path, offset, length)) ?? null) : null;
  let boxes = 0;
  const readHeader: ReadPiece = async (offset, length) =>
    ++boxes > MAX_TOP_LEVEL_BOXES ? null : read(offset, length);
  for await (const { type, at, end } of walkFileBoxes(readHeader, { start: 0, end: fileSize })) {
    if (type !== 'moov') continue;
    const bytes = end - at <= MAX_MP4_READ_BYTES ? await read(at, end - at) : null;
    return bytes && parseMoov(bytes);
  }
  return null;
};

const loadFresh = async (path: string, isWanted: () => boolean): Promise<KnownIndex | null> => {
  const known = indexes.get(path);
  const stamp = await desktopBridge()?.statFile(path);
  if (!stamp) return known ?? null;
  // Cameras begin their names anew on an emptied card.
  if (known?.size === stamp.size && known.mtimeMs === stamp.mtimeMs) return known;
  const track = await readMp4Index(path, stamp.size, isWanted);
  return track && { ...stamp, track };
};

/**
 * Null for a file that cannot be read, has no index or none of a codec known here. Once it is no
 * longer wanted, reading ends: on a slow drive whatever is asked for next would wait behind it.
 */
export const loadMp4Index = async (
  path: string,
  isWanted = () => true,
): Promise<Mp4VideoTrack | null> => {
  const index = await loadFresh(path, isWanted).catch(() => null);
  if (!index) return null;
  indexes.delete(path);
  indexes.set(path, index);
  for (const oldest of indexes.keys()) {
    if (indexes.size <= MP4_INDEX_CACHE_SIZE) break;
    indexes.delete(oldest);
  }
  return index.track;
};

/** Seconds, without starting a probe; null when the index does not tell. */
export const indexedVideoDuration = async (path: string): Promise<number | null> =>
  (await loadMp4Index(path))?.duration || null;
