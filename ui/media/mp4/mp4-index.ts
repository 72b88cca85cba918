import type { Bytes } from '../../../common/bridge/media.ts';
import { desktopBridge } from '../../bridge.ts';
import { boxType } from './mp4-boxes.ts';
import { type Mp4VideoTrack, parseMoov } from './mp4-track.ts';

/** The most that is read from a file at once: its index, or the samples of one decode. */
export const MAX_MP4_READ_BYTES = 48 * 1024 * 1024;

const MP4_INDEX_CACHE_SIZE = 12;
const MAX_TOP_LEVEL_BOXES = 64;
const BOX_HEADER_BYTES = 16;

/** Null when the piece cannot be had. */
type ReadPiece = (offset: number, size: number) => Promise<Bytes | null>;

/** Least recently used first. */
const indexes = new Map<string, Mp4VideoTrack>();

const findMoov = async (read: ReadPiece, fileSize: number) => {
  let offset = 0;
  for (let box = 0; box < MAX_TOP_LEVEL_BOXES && offset < fileSize - 8; box++) {
    const header = await read(offset, BOX_HEADER_BYTES);
    if (!header || header.byteLength < BOX_HEADER_BYTES) return null;
    const view = new DataView(header.buffer, header.byteOffset, header.byteLength);
    const shortSize = view.getUint32(0);
    const size = shortSize === 1 ? Number(view.getBigUint64(8)) : shortSize;
    if (size <= 0) return null;
    if (boxType(view, 4) === 'moov') return { offset, size };
    offset += size;
  }
  return null;
};

const readMp4Index = async (
  path: string,
  isWanted: () => boolean,
): Promise<Mp4VideoTrack | null> => {
  const bridge = desktopBridge();
  const stamp = await bridge?.statFile(path);
  if (!bridge || !stamp?.size) return null;
  const read: ReadPiece = async (offset, size) =>
    isWanted() ? bridge.readFileChunk(path, offset, size) : null;
  const moov = await findMoov(read, stamp.size);
  if (!moov || moov.size > MAX_MP4_READ_BYTES) return null;
  const bytes = await read(moov.offset, moov.size);
  return bytes && parseMoov(bytes);
};

/**
 * Null for a file that cannot be read, has no index or none of a codec known here. Once it is no
 * longer wanted, reading ends: on a slow drive whatever is asked for next would wait behind it.
 */
export const loadMp4Index = async (
  path: string,
  isWanted = () => true,
): Promise<Mp4VideoTrack | null> => {
  const known = indexes.get(path);
  const track = known ?? (await readMp4Index(path, isWanted).catch(() => null));
  if (!track) return null;
  indexes.delete(path);
  indexes.set(path, track);
  for (const oldest of indexes.keys()) {
    if (indexes.size <= MP4_INDEX_CACHE_SIZE) break;
    indexes.delete(oldest);
  }
  return track;
};

/** Seconds, without starting a probe; null when the index does not tell. */
export const indexedVideoDuration = async (path: string): Promise<number | null> =>
  (await loadMp4Index(path))?.duration || null;
