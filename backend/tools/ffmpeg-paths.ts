/*
 * Chooses which FFmpeg and FFprobe the other tools start, from the kind of run and what lies on
 * the disk.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type Run, run } from '../run.ts';

/** The programs to start for FFmpeg and FFprobe. */
export const getFFmpegPaths = (
  { isPackaged, folders }: Run = run,
  platform: NodeJS.Platform = process.platform,
): { ffmpeg: string; ffprobe: string } => {
  const shipped = join(folders.resources, 'pipeline/ffmpeg');
  // Bare names leave the search to the system's PATH, also for a packaged run without the folder.
  if (!isPackaged || !existsSync(shipped)) return { ffmpeg: 'ffmpeg', ffprobe: 'ffprobe' };
  const ending = platform === 'win32' ? '.exe' : '';
  return {
    ffmpeg: join(shipped, `ffmpeg${ending}`),
    ffprobe: join(shipped, `ffprobe${ending}`),
  };
};
