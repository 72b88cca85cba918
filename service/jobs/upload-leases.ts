import { LONGEST_OUTAGE_MS } from '../../common/longest-outage.ts';

/** Clients give a sign every 15 seconds, and again once their line is back. */
const LONGEST_SILENCE_MS = LONGEST_OUTAGE_MS + 60_000;

/** Tells whether the client that uploads a job's files is still there. */
export const createUploadLeases = () => {
  // This clock stands still while the machine sleeps, as the client does.
  const opened = performance.now();
  const heard = new Map<string, number>();
  return {
    renew: (job: string): void => {
      heard.set(job, performance.now());
    },
    hasEnded: (job: string): boolean =>
      performance.now() - (heard.get(job) ?? opened) > LONGEST_SILENCE_MS,
  };
};
