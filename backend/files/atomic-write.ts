import { randomUUID } from 'node:crypto';
import {
  closeSync,
  existsSync,
  fsyncSync,
  linkSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  type Stats,
  statSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';

const stampOf = ({ size, mtimeMs, ctimeMs, ino }: Stats): string =>
  `${size}:${mtimeMs}:${ctimeMs}:${ino}`;

/** Changes whenever the file does; null when there is none. */
export const fileStamp = (file: string): string | null => {
  const found = statSync(file, { throwIfNoEntry: false });
  return found ? stampOf(found) : null;
};

/** Writes a file that only this user can read, down to the disk; throws when the name is taken. */
export const writeNew = (file: string, pieces: Buffer[], flush = true): void => {
  const handle = openSync(file, 'wx', 0o600);
  try {
    for (const piece of pieces) writeFileSync(handle, piece);
    if (flush) fsyncSync(handle);
  } finally {
    closeSync(handle);
  }
};

const LOOK = 65_536;

/** Most new contents differ early: the rest of a large file is then never read. */
const holds = (file: string, pieces: Buffer[]): boolean => {
  const handle = openSync(file, 'r');
  try {
    const stored = Buffer.allocUnsafe(LOOK);
    return pieces.every((piece) => {
      for (let at = 0; at < piece.length; at += LOOK) {
        const part = piece.subarray(at, at + LOOK);
        const length = readSync(handle, stored, 0, part.length, null);
        if (!stored.subarray(0, length).equals(part)) return false;
      }
      return true;
    });
  } finally {
    closeSync(handle);
  }
};

const parses = (content: Buffer): boolean => {
  try {
    JSON.parse(content.toString());
    return true;
  } catch {
    return false;
  }
};

/** Nothing ever writes into a published file, so a second name for it is as good as a copy. */
const keepUnder = (name: string, file: string, copy: () => void): void => {
  try {
    linkSync(file, name);
  } catch {
    copy();
  }
};

const WORK_FILE = /\.json\.[0-9a-f-]{36}\.(?:backup\.)?tmp$/;

/** Removes from a folder what killed processes left of their writes; answers the other names. */
export const clearAbandonedWork = (folder: string): string[] => {
  if (!existsSync(folder)) return [];
  return readdirSync(folder).filter((name) => {
    if (!WORK_FILE.test(name)) return true;
    rmSync(join(folder, name), { force: true });
    return false;
  });
};

interface WriteOptions {
  /** The stamp at which the present content is known to parse: spares it another look. */
  parsedAt?: string | null;
  /** Files that keep this content for good; those that are there already stay as they are. */
  copies?: string[];
  /** False for what can be made anew: the write does not wait for the disk. */
  flush?: boolean;
}

/** Replaces a JSON file whole; the last content that parsed stays beside it as `.bak`. */
export const atomicWrite = (
  file: string,
  content: string | Buffer[],
  { parsedAt, copies = [], flush = true }: WriteOptions = {},
): void => {
  mkdirSync(dirname(file), { recursive: true });
  const pieces = typeof content === 'string' ? [Buffer.from(content)] : content;
  const size = pieces.reduce((sum, piece) => sum + piece.length, 0);
  const previous = statSync(file, { throwIfNoEntry: false });
  if (previous?.size === size && holds(file, pieces)) return;
  const work = `${file}.${randomUUID()}.tmp`;
  const backup = `${file}.${randomUUID()}.backup.tmp`;
  try {
    writeNew(work, pieces, flush);
    for (const copy of copies) {
      if (existsSync(copy)) continue;
      mkdirSync(dirname(copy), { recursive: true });
      keepUnder(copy, work, () => atomicWrite(copy, pieces));
    }
    if (previous && (stampOf(previous) === parsedAt || parses(readFileSync(file)))) {
      keepUnder(backup, file, () => writeNew(backup, [readFileSync(file)]));
      renameSync(backup, `${file}.bak`);
    }
    renameSync(work, file);
  } finally {
    rmSync(work, { force: true });
    rmSync(backup, { force: true });
  }
};
