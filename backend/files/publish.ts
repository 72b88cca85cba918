import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { dirname, extname } from 'node:path';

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

/** Removes the file after its use, also when the application quits before that. */
export const withWorkFile = async <T>(
  path: string,
  use: (path: string) => Promise<T>,
): Promise<T> => {
  workFiles.add(path);
  try {
    return await use(path);
  } finally {
    await rm(path, { force: true });
    workFiles.delete(path);
  }
};

/**
 * Makes a file under a work name beside its target and moves it into place once it is whole, so
 * that nobody ever finds half of it. The work name keeps the extension: programs choose by it.
 */
export const publishFile = async <T>(
  target: string,
  make: (work: string) => Promise<T>,
): Promise<T> => {
  await mkdir(dirname(target), { recursive: true });
  return withWorkFile(`${target}.${randomUUID()}.work${extname(target)}`, async (work) => {
    const result = await make(work);
    await rename(work, target);
    return result;
  });
};
