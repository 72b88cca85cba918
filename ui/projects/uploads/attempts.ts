import type { Cancellation } from '../../../common/single-flight.ts';
import { pause } from '../../shared/pause.ts';
import { throwIfAborted } from './upload-errors.ts';

const ATTEMPTS = 6;

/** Tries again after ever longer pauses, half a minute in all: a line that went often comes back. */
export const inAttempts = async <Result>(
  attempt: (count: number) => Promise<Result>,
  /** Trying again would end the same way. */
  isFinal: (error: unknown) => boolean,
  signal?: Cancellation | null,
): Promise<Result> => {
  for (let count = 1; ; count++) {
    throwIfAborted(signal);
    try {
      return await attempt(count);
    } catch (error) {
      throwIfAborted(signal);
      if (count === ATTEMPTS || isFinal(error)) throw error;
    }
    await pause(Math.min(10_000, 2_000 * count));
  }
};
