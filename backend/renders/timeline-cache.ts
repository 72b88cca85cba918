import { createHash } from 'node:crypto';
import { statSync } from 'node:fs';

/** What the board's preview movies and their segments are kept under. */
export const veloranTimelineHash = (value: unknown): string =>
  createHash('sha256').update(JSON.stringify(value)).digest('hex');

/** Anything smaller holds no picture. */
const SMALLEST_MOVIE = 1024;

export const usableCachedMovie = (file: string): boolean =>
  (statSync(file, { throwIfNoEntry: false })?.size ?? 0) > SMALLEST_MOVIE;
