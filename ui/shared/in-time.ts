import { pause } from './pause.ts';

/** Null: no answer came in time. Whoever reads from a drive that went away may wait for ever. */
export const inTime = <T>(answer: Promise<T>, ms: number): Promise<T | null> =>
  Promise.race([answer, pause(ms).then(() => null)]);
