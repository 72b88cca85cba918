import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

const MONTH_MS = 30 * 24 * 60 * 60 * 1000;

const deleteOldest = async (folder: string, maxBytes: number): Promise<void> => {
  const files: { path: string; bytes: number; madeAt: number }[] = [];
  for (const name of await readdir(folder, { recursive: true })) {
    const path = join(folder, name);
    const found = await stat(path);
    if (found.isFile()) files.push({ path, bytes: found.size, madeAt: found.mtimeMs });
  }
  files.sort((one, other) => one.madeAt - other.madeAt);
  let total = files.reduce((sum, { bytes }) => sum + bytes, 0);
  for (const { path, bytes, madeAt } of files) {
    if (total <= maxBytes || Date.now() - madeAt < MONTH_MS) return;
    await rm(path, { force: true });
    total -= bytes;
  }
};

const shrunk = new Map<string, Promise<void>>();

/**
 * Before a run's first use of a cache whose files can be made again: while they take more than so
 * many bytes, the oldest go, but none of the last month. Never later in the run, when somebody may
 * have been told of them.
 */
export const shrinkCache = (folder: string, maxBytes: number): Promise<void> => {
  const shrinking = shrunk.get(folder) ?? deleteOldest(folder, maxBytes).catch(() => {});
  shrunk.set(folder, shrinking);
  return shrinking;
};
