import { LONGEST_OUTAGE_MS } from '../../common/longest-outage.ts';

/** Clients give a sign every 15 seconds, and again once their line is back. */
const LONGEST_SILENCE_MS = LONGEST_OUTAGE_MS + 60_000;
const TICK_MS = 15_000;

/** Tells whether the client that uploads a job's files is still there. */
export const createUploadLeases = () => {
  // Counted: a clock goes on while the machine sleeps, and the client with it.
  let now = 0;
  setInterval(() => {
    now += TICK_MS;
  }, TICK_MS).unref();
  const heard = new Map<string, number>();
  return {
    renew: (job: string): void => {
      heard.set(job, now);
    },
    hasEnded: (job: string): boolean => now - (heard.get(job) ?? 0) > LONGEST_SILENCE_MS,
  };
};
