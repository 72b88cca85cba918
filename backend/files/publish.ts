import { randomUUID } from 'node:crypto';
import { mkdir, rename, rm } from 'node:fs/promises';
import { dirname, extname } from 'node:path';

/**
 * Makes a file under a work name beside its target and moves it into place once it is whole, so
 * that nobody ever finds half of it. The work name keeps the extension: programs choose by it.
 */
export const publishFile = async <T>(
  target: string,
  make: (work: string) => Promise<T>,
): Promise<T> => {
  await mkdir(dirname(target), { recursive: true });
  const work = `${target}.${randomUUID()}.work${extname(target)}`;
  try {
    const result = await make(work);
    await rename(work, target);
    return result;
  } finally {
    await rm(work, { force: true });
  }
};
