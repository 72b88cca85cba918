/*
 * Encodes the film of speeches and the highlights into one MP4. The target is named from the mix
 * version, the documentary's path and the versions of the highlights and music, and makeOnce gets
 * the encode as a callback that writes to a work path. Inputs and filters come from
 * prepareDocumentaryJoin, whose `[v]` and `[a]` are mapped here.
 */
import { join } from 'node:path';
import type { BuiltDocumentary } from '../../common/films/documentary.ts';
import { runOnOriginals } from '../renders/run-on-originals.ts';
import { readVersion } from '../renders/sources.ts';
import { makeOnce, veloranTimelineHash } from '../renders/timeline-cache.ts';
import { MIX_VERSION, prepareDocumentaryJoin } from './documentary-join-plan.ts';

export interface HighlightFilm {
  path: string;
  /** Seconds. */
  duration: number;
  fps: number;
}

/** A film of both, the documentary first; answers its path. */
export const joinDocumentary = async (
  documentary: BuiltDocumentary,
  { path, duration, fps }: HighlightFilm,
  { folder, onProgress }: { folder: string; onProgress: (fraction: number) => void },
): Promise<string> => {
  const music = documentary.plan?.music;
  // The documentary needs no version of its own, as buildDocumentary names its file after its
  // parts.
  const versions = await Promise.all([path, ...(music ? [music] : [])].map(readVersion));
  const target = join(
    folder,
    `${veloranTimelineHash([MIX_VERSION, documentary.path, versions])}.mp4`,
  );
  await makeOnce(
    target,
    async (work, report) => {
      // The highlights are input 0, so the documentary is input 1 and the copies of the music
      // begin at 2; the order of the inputs below must match.
      const highlights = { video: '0:v', audio: '0:a', duration };
      const { inputs, filters, plan } = await prepareDocumentaryJoin(documentary, highlights, {
        ...{ fps, firstInput: 1 },
      });
      await runOnOriginals({
        inputs: [{ file: path }, ...inputs],
        output: [
          ...['-filter_complex', filters.join(';'), '-map', '[v]', '-map', '[a]'],
          ...['-c:v', 'libx264', '-preset', 'fast', '-crf', '18', '-pix_fmt', 'yuv420p'],
          ...['-c:a', 'aac', '-b:a', '192k', '-movflags', '+faststart', work],
        ],
        ...{ seconds: plan.duration, onProgress: report },
      });
    },
    onProgress,
  );
  return target;
};
