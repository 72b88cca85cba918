import { createHash } from 'node:crypto';
import { statSync } from 'node:fs';
import { utimes } from 'node:fs/promises';
import { dirname } from 'node:path';
import { createSingleFlight } from '../../common/single-flight.ts';
import { clearKilledWork, publishFile } from '../files/publish.ts';
import { isWholeMedia } from '../files/whole-media.ts';

/** What rendered films and their pieces are kept under. */
export const veloranTimelineHash = (value: unknown): string =>
  createHash('sha256').update(JSON.stringify(value)).digest('hex');

/** Anything smaller holds no picture. */
const SMALLEST_MOVIE = 1024;

export const usableCachedMovie = (file: string): boolean =>
  (statSync(file, { throwIfNoEntry: false })?.size ?? 0) > SMALLEST_MOVIE;

/** Nobody has to make it again. */
export const isKept = async (file: string): Promise<boolean> =>
  usableCachedMovie(file) && isWholeMedia(file);

/** What is used again counts as new. */
export const renew = (file: string): Promise<void> => {
  const now = new Date();
  return utimes(file, now, now).catch(() => {});
};

type ReportFraction = (fraction: number) => void;

const making = createSingleFlight<boolean, [fraction: number]>();

/**
 * Makes a file of a cache unless it is there, and answers whether it had to. Who asks for the same
 * file while it is made waits for it.
 */
export const makeOnce = (
  target: string,
  make: (work: string, report: ReportFraction) => Promise<unknown>,
  onProgress?: ReportFraction,
): Promise<boolean> =>
  making.run(
    target,
    async (report) => {
      if (await isKept(target)) return false;
      await clearKilledWork(dirname(target));
      await publishFile(target, async (work) => {
        await make(work, report);
        // Where no picture came, FFmpeg may write an empty film and call it done.
        if (!usableCachedMovie(work)) throw new Error('The rendered film is empty');
      });
      return true;
    },
    onProgress,
  );
