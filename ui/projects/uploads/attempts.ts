import type { Cancellation } from '../../../common/single-flight.ts';
import { pause } from '../../shared/pause.ts';
import { throwIfAborted } from './upload-errors.ts';

/** Half a minute in all: a line that is away for longer has failed. */
export const ATTEMPTS = 6;

/** Tries again after ever longer pauses, until it succeeds or `isLast` gives up. */
export const inAttempts = async <Result>(
  attempt: (count: number) => Promise<Result>,
  isLast: (error: unknown, count: number) => boolean,
  signal?: Cancellation | null,
): Promise<Result> => {
  for (let count = 1; ; count++) {
    throwIfAborted(signal);
    try {
      return await attempt(count);
    } catch (error) {
      throwIfAborted(signal);
      if (isLast(error, count)) throw error;
    }
    await pause(Math.min(10_000, 2_000 * count));
  }
};
