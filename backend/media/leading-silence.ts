import { existsSync } from 'node:fs';
import { getFFmpegPaths } from '../tools/ffmpeg.ts';
import { runProgram } from '../tools/run-program.ts';
import { silenceEvents } from '../tools/silence-log.ts';
import { isServeSafePath } from './serve-safe.ts';

/** Seconds of silence before a song's sound starts, from FFmpeg's log of silences. */
export const parseLeadingSilence = (log: string): number => {
  const events = silenceEvents(log);
  const [first] = events;
  if (!first?.isStart || first.time > 0.02) return 0;
  const end = events.find(({ isStart }) => !isStart)?.time ?? 0;
  return end < 0.12 ? 0 : Math.round(end * 1000) / 1000;
};

/** How long a song stays inaudible at its start; the threshold is so low that a fade-in survives. */
export const detectSongLeadingSilence = async (song: string): Promise<number> => {
  if (!isServeSafePath(song) || !existsSync(song)) return 0;
  const filter = 'silencedetect=noise=-90dB:d=0.12';
  const args = ['-hide_banner', '-nostats', '-i', song, '-vn', '-sn', '-af', filter];
  try {
    const run = await runProgram(getFFmpegPaths().ffmpeg, [...args, '-f', 'null', '-'], {
      registered: true,
    });
    return run.code === 0 ? parseLeadingSilence(run.errors.slice(-16_000)) : 0;
  } catch {
    return 0;
  }
};
