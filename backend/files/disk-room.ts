import { readdir, rm, stat, statfs } from 'node:fs/promises';
import { join } from 'node:path';

/**
 * What can be made again stays until the disk is nearly full. Then it makes room, beginning with what
 * was not used for the longest time.
 */

/** With less the disk is nearly full. */
const LEAST_FREE = 10e9;
/** What was used since may be part of what is made at the moment. */
const IN_USE_MS = 3 * 3_600_000;
const CHECKED_EVERY_MS = 30_000;

const caches = new Set<string>();
const heldFiles = new Set<string>();

/** All that lies in the folder is made again when it is missing; its times tell when it was used. */
export const addCache = (folder: string): void => {
  caches.add(folder);
};

/** Keeps a file of a cache until the application ends: it is used longer than its times tell. */
export const holdCached = (file: string): void => {
  heldFiles.add(file);
};

interface Cached {
  path: string;
  size: number;
  usedAt: number;
}

const namesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => []);

/** A folder within a cache goes as a whole. */
const look = async (path: string): Promise<Cached | null> => {
  const found = await stat(path).catch(() => null);
  if (!found) return null;
  const own = { path, size: found.size, usedAt: found.mtimeMs };
  if (!found.isDirectory()) return own;
  const inside: Cached[] = [];
  for (const name of await namesIn(path)) inside.push((await look(join(path, name))) ?? own);
  return {
    path,
    size: inside.reduce((sum, { size }) => sum + size, 0),
    usedAt: Math.max(own.usedAt, ...inside.map(({ usedAt }) => usedAt)),
  };
};

const unusedFiles = async (): Promise<Cached[]> => {
  const unused: Cached[] = [];
  for (const folder of caches) {
    for (const name of await namesIn(folder)) {
      const cached = await look(join(folder, name));
      const isInUse =
        !cached || Date.now() - cached.usedAt < IN_USE_MS || heldFiles.has(cached.path);
      if (!isInUse) unused.push(cached);
    }
  }
  return unused.sort((one, other) => one.usedAt - other.usedAt);
};

/** Answers how many bytes were given up. */
export const makeRoom = async (free: number): Promise<number> => {
  let given = 0;
  if (free >= LEAST_FREE) return given;
  for (const { path, size } of await unusedFiles()) {
    if (free + given >= LEAST_FREE) break;
    await rm(path, { recursive: true, force: true });
    given += size;
  }
  return given;
};

/** Looks after the disk of a folder for as long as the application runs. */
export const keepRoom = (folder: string): void => {
  const check = async (): Promise<void> => {
    try {
      const { bavail, bsize } = await statfs(folder);
      await makeRoom(bavail * bsize);
    } catch (error) {
      console.error('[disk]', error);
    }
    setTimeout(check, CHECKED_EVERY_MS).unref();
  };
  void check();
};
