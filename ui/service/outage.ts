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
export const outageEnds = async (isWanted: () => boolean, since: number): Promise<boolean> => {
  if (await isAnswering()) return isWanted() && line.getState().silentAt >= since;
  while (isWanted()) {
    await pause(LOOK_AGAIN_MS);
    if (isWanted() && (await isAnswering())) return isWanted();
  }
  return false;
};
