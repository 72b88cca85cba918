import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import { readStored } from '../../shared/stored-json.ts';

/** A picture for each reel after a template: nothing but its cloud job is kept of it, which knows no paths. */

const KEY = 'tovix.reelClips.v1';
const MOST = 200;

const readClips = (): [jobId: string, path: string][] => {
  const stored = safeLocalStorage && readStored(safeLocalStorage, KEY);
  return Array.isArray(stored) ? stored : [];
};

/** By their jobs, the last one last. */
let clips = new Map(readClips());

export const reelClipOf = (jobId: string): string | undefined => clips.get(jobId);

export const noteReelClip = (jobId: string, path: string): void => {
  clips = new Map([...clips, [jobId, path] as const].slice(-MOST));
  try {
    safeLocalStorage?.setItem(KEY, JSON.stringify([...clips]));
  } catch {
    // Known until the page is left.
  }
};
