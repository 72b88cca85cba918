import type { SourceFile } from '../../../common/media/source.ts';
import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import { readStored } from '../../shared/stored-json.ts';

/** A picture for each reel after a template: nothing but its cloud job is kept of it, which knows no paths. */

const KEY = 'tovix.reelClips.v1';
const MOST = 200;

const readClips = (): [jobId: string, clip: SourceFile][] => {
  const stored = safeLocalStorage && readStored(safeLocalStorage, KEY);
  // Older versions kept the paths alone.
  const clipOf = (clip: string | SourceFile) => (typeof clip === 'string' ? { path: clip } : clip);
  return Array.isArray(stored) ? stored.map(([jobId, clip]) => [jobId, clipOf(clip)]) : [];
};

/** By their jobs, the last one last. */
let clips = new Map(readClips());

export const reelClipOf = (jobId: string): SourceFile | undefined => clips.get(jobId);

export const noteReelClip = (jobId: string, clip: SourceFile): void => {
  clips = new Map([...clips, [jobId, clip] as const].slice(-MOST));
  try {
    safeLocalStorage?.setItem(KEY, JSON.stringify([...clips]));
  } catch {
    // Known until the page is left.
  }
};
