import type { FileStamp } from '../../common/bridge/media.ts';
import { desktopBridge } from '../bridge.ts';
import { inTime } from '../shared/in-time.ts';
import { pause } from '../shared/pause.ts';
import { LONGEST_LOOK_MS } from './files-online.ts';

/** A file that did not change for so long has been written to its end. */
const SETTLED_MS = 500;

/** Null for a file that is away. */
export const stampOf = async (path: string): Promise<FileStamp | null> => {
  const look = desktopBridge()?.statFile?.(path);
  return look ? inTime(look, LONGEST_LOOK_MS).catch(() => null) : null;
};

export const isSameStamp = (one: FileStamp, other: FileStamp): boolean =>
  one.size === other.size && one.mtimeMs === other.mtimeMs;

/** Null when the file went away meanwhile. */
export const settledStamp = async (path: string, stamp: FileStamp): Promise<FileStamp | null> => {
  await pause(SETTLED_MS);
  const now = await stampOf(path);
  return now && !isSameStamp(now, stamp) ? settledStamp(path, now) : now;
};
