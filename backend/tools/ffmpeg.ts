import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type Run, run } from '../run.ts';

/** The programs to start for FFmpeg and FFprobe. */
export const getFFmpegPaths = (
  { isPackaged, folders }: Run = run,
  platform: NodeJS.Platform = process.platform,
): { ffmpeg: string; ffprobe: string } => {
  const shipped = join(folders.resources, 'pipeline/ffmpeg');
  if (!isPackaged || !existsSync(shipped)) return { ffmpeg: 'ffmpeg', ffprobe: 'ffprobe' };
  const ending = platform === 'win32' ? '.exe' : '';
  return {
    ffmpeg: join(shipped, `ffmpeg${ending}`),
    ffprobe: join(shipped, `ffprobe${ending}`),
  };
};

/** A path as the value of an option inside a filter graph, quotes included. */
export const filterPath = (path: string): string =>
  `'${path.replaceAll('\\', '/').replaceAll(':', '\\:').replaceAll("'", "'\\\\\\''")}'`;

/**
 * On a full disk FFmpeg can report success and leave a file that nothing opens; only its messages
 * tell.
 */
export const ranOutOfSpace = (errors: string): boolean =>
  errors.includes('No space left on device');
