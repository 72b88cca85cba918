/** Longer than whoever waits does anything else before looking again. */
const LONGEST_TURN_MS = 120_000;

/**
 * For who looks again and again whether something has come: tells when that has gone on for too long. A
 * night in which the computer slept, or a clock that is set anew, is no time that was waited.
 */
export const createWaitingTime = (ms: number, now = Date.now) => {
  let left = ms;
  let last = now();
  return {
    isOver: (): boolean => {
      const time = now();
      left -= Math.min(LONGEST_TURN_MS, Math.max(0, time - last));
      last = time;
      return left <= 0;
    },
  };
};
