import { pause } from '../shared/pause.ts';
import { isSilence, line, requestWhileHeard } from './request-while-heard.ts';

const LOOK_AGAIN_MS = 15_000;

/** Any short question will do, and any answer. */
const isAnswering = (): Promise<boolean> =>
  requestWhileHeard('/documentary/availability').then(
    () => true,
    (error) => !isSilence(error),
  );

/**
 * Waits for a service that is away, or was at some time since the failed work began: its last call
 * may fail only when the others are answered again. False where something else has failed.
 */
type OutageEnds = (isWanted: () => boolean, since: number) => Promise<boolean>;

/** For one kind of work, which begins anew whenever an outage ends. */
export const createOutageEnds = (): OutageEnds => {
  /** How often the work failed for want of a service that answers others. */
  let failures = 0;
  return async (isWanted, since) => {
    if (await isAnswering()) {
      if (line.getState().silentAt < since) return false;
      // A gateway may leave this work's calls alone unanswered: it would begin anew without end.
      await pause(LOOK_AGAIN_MS * (2 ** failures - 1));
      failures += 1;
      return isWanted();
    }
    while (isWanted()) {
      await pause(LOOK_AGAIN_MS);
      if (!isWanted() || !(await isAnswering())) continue;
      failures = 0;
      return isWanted();
    }
    return false;
  };
};
