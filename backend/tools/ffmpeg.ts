import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { HandRotation } from '../../common/bridge/media.ts';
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

/** Turns the picture by hand, as the beginning of a filter; empty when it stays as it is. */
export const explicitRotationFilter = (rotation: HandRotation | undefined): string => {
  const degrees = (((Number(rotation) || 0) % 360) + 360) % 360;
  if (degrees === 90) return 'transpose=1,';
  if (degrees === 180) return 'transpose=1,transpose=1,';
  return degrees === 270 ? 'transpose=2,' : '';
};

/**
 * On a full disk FFmpeg can report success and leave a file that nothing opens; only its messages
 * tell.
 */
export const ranOutOfSpace = (errors: string): boolean =>
  errors.includes('No space left on device');
