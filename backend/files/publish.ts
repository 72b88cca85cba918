import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';
import { mkdir, open, readdir, rename, rm } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import { errorCode } from '../../common/coded-error.ts';
import { createMemory } from '../../common/memory.ts';

const workFiles = new Set<string>();

process.on('exit', () => {
  for (const file of workFiles) {
    try {
      rmSync(file, { force: true });
    } catch {
      // Still held by a program; nobody takes a work file for a whole one.
    }
  }
});

/** Removes the files after their use, also when the application quits before that. */
export const withWorkFiles = async <T>(
  paths: string[],
  use: (paths: string[]) => Promise<T>,
): Promise<T> => {
  for (const path of paths) workFiles.add(path);
  try {
    return await use(paths);
  } finally {
    await Promise.all(paths.map((path) => rm(path, { force: true })));
    for (const path of paths) workFiles.delete(path);
  }
};

export const withWorkFile = <T>(path: string, use: (path: string) => Promise<T>): Promise<T> =>
  withWorkFiles([path], () => use(path));

/**
 * A new name beside the target. It keeps the extension, since programs choose by it, but not the
 * rest, which may leave no room for more.
 */
export const workPath = (target: string): string =>
  join(dirname(target), `${randomUUID()}.part${extname(target)}`);

const WORK_NAME = /^[\da-f-]{36}\.part(?:\.|$)/;

const removeWork = async (folder: string): Promise<void> => {
  const names = await readdir(folder).catch(() => []);
  const left = names.filter((name) => WORK_NAME.test(name)).map((name) => join(folder, name));
  await Promise.allSettled(left.filter((file) => !workFiles.has(file)).map((file) => rm(file)));
};

const clearedFolders = createMemory<void>();

/** Before a run's first render into a folder: removes what a killed run left half-made there. */
export const clearKilledWork = (folder: string): Promise<void> =>
  clearedFolders(folder, () => removeWork(folder));

/** What a disk answers that has lost what was written. */
const LOST = new Set(['ENOSPC', 'EDQUOT', 'EIO']);

/** Answers once the disk itself has what was written; fails when there was no room for it after all. */
export const flushFile = async (path: string): Promise<void> => {
  try {
    const file = await open(path, 'r+');
    await file.sync().finally(() => file.close());
  } catch (error) {
    // Drives across a network may not know how, and a copy is as write-protected as its film.
    if (LOST.has(errorCode(error) ?? '')) throw error;
  }
};

/**
 * Makes a file under a work name beside its target and moves it into place once it is whole, so
 * that nobody ever finds half of it.
 */
export const publishFile = async <T>(
  target: string,
  make: (work: string) => Promise<T>,
): Promise<T> => {
  await mkdir(dirname(target), { recursive: true });
  return withWorkFile(workPath(target), async (work) => {
    const result = await make(work);
    await rename(work, target);
    return result;
  });
};
