import { sizeOf } from '../files/size-of.ts';
import { parseLeadingSilence } from '../renders/song-start-policy.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { isServeSafePath } from './serve-safe.ts';

const SCAN_MS = 60_000;

/** How long a song stays inaudible at its start; the threshold is so low that a fade-in survives. */
export const detectSongLeadingSilence = async (song: string): Promise<number> => {
  if (!isServeSafePath(song) || !(await sizeOf(song))) return 0;
  try {
    const { log } = await runFFmpeg({
      inputs: [{ file: song }],
      output: ['-vn', '-sn', '-af', 'silencedetect=noise=-90dB:d=0.12', '-f', 'null', '-'],
      verbose: true,
      keptErrors: 16_000,
      timeoutMs: SCAN_MS,
    });
    return parseLeadingSilence(log);
  } catch {
    return 0;
  }
};
