import { existsSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { withWorkFile, workPath } from '../files/publish.ts';
import { sizeOf } from '../files/size-of.ts';
import { getFFmpegPaths, ranOutOfSpace } from '../tools/ffmpeg.ts';
import { runOnMedia } from '../tools/run-on-media.ts';

const KEPT_ERRORS = 1200;
const INTERRUPTED = 'Preparing the sound was interrupted.';

/**
 * Why an encode ended for a reason that says nothing of the sound in its source. To FFmpeg a drive
 * that went away can look like the end of the film.
 */
const interruption = (source: string, code: number | null, errors: string): string | null => {
  if (!existsSync(source)) return 'Connect the drive with the original files.';
  if (ranOutOfSpace(errors)) return 'There is not enough free disk space to prepare the sound.';
  return code === null || code === 255 ? INTERRUPTED : null;
};

interface Encode {
  source: string;
  /** Options in front of the source. */
  input?: string[];
  output: string[];
  target: string;
}

/** Null once the target is whole, else what FFmpeg said of the source, which may be nothing. */
export const encodeSound = ({ source, input = [], output, target }: Encode) =>
  withWorkFile(workPath(target), async (work): Promise<string | null> => {
    const args = ['-y', '-v', 'error', ...input, '-i', source, ...output, work];
    const { code, errors } = await runOnMedia(getFFmpegPaths().ffmpeg, args);
    const interrupted = interruption(source, code, errors);
    if (interrupted) throw new Error(interrupted);
    if (code !== 0 || !(await sizeOf(work))) return errors.slice(-KEPT_ERRORS);
    await rename(work, target);
    return null;
  });

/** Seconds, or 0 when there is no sound. */
export const measureSound = async (file: string): Promise<number> => {
  const args = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', file];
  const { code, output } = await runOnMedia(getFFmpegPaths().ffprobe, args);
  if (code === null) throw new Error(INTERRUPTED);
  return Number(output.toString()) || 0;
};
