import { type CeremonySync, ceremonyCameraOverhang } from '../../board/model/ceremony-overhang.ts';
import { desktopBridge } from '../../bridge.ts';

/** From this many seconds on the user hears that the film ends with its sound. */
export const AUDIO_TAIL_NOTICE_SECONDS = 10;

const MOST_KEPT = 30;

/** How long the cameras of a job ran on after its recorder. */
const tails = new Map<string, Promise<number>>();

const measure = async (syncUrl: string): Promise<number> => {
  const sync = await desktopBridge()?.fetchJson(syncUrl);
  if (!sync?.ok) throw new Error('Timeline unavailable');
  return ceremonyCameraOverhang(sync.data as CeremonySync);
};

/** Seconds; one that could not be had is looked up again. */
export const audioTailOf = (jobId: string, syncUrl: string): Promise<number> => {
  const known = tails.get(jobId);
  if (known) return known;
  const tail = measure(syncUrl);
  tails.set(jobId, tail);
  const [oldest] = tails.keys();
  if (oldest !== undefined && tails.size > MOST_KEPT) tails.delete(oldest);
  tail.catch(() => tails.delete(jobId));
  return tail;
};
