import { existsSync } from 'node:fs';
import { parseLeadingSilence } from '../renders/song-start-policy.ts';
import { getFFmpegPaths } from '../tools/ffmpeg.ts';
import { runOnMedia } from '../tools/run-on-media.ts';
import { isServeSafePath } from './serve-safe.ts';

/** How long a song stays inaudible at its start; the threshold is so low that a fade-in survives. */
export const detectSongLeadingSilence = async (song: string): Promise<number> => {
  if (!isServeSafePath(song) || !existsSync(song)) return 0;
  const filter = 'silencedetect=noise=-90dB:d=0.12';
  const args = ['-hide_banner', '-nostats', '-i', song, '-vn', '-sn', '-af', filter];
  try {
    const run = await runOnMedia(getFFmpegPaths().ffmpeg, [...args, '-f', 'null', '-'], {
      keptErrors: 16_000,
    });
    return run.code === 0 ? parseLeadingSilence(run.errors) : 0;
  } catch {
    return 0;
  }
};
