import { rename } from 'node:fs/promises';
import { withWorkFile, workPath } from '../files/publish.ts';
import { sizeOf } from '../files/size-of.ts';
import { MediaToolError, ranOutOfSpace } from '../tools/media-tool-error.ts';
import { type FFmpegRun, LOST_AFTER_MS, runFFmpeg } from '../tools/run-ffmpeg.ts';

export interface Frame {
  film: string;
  /** Options in front of the film: where to enter it. */
  entry: string[];
  /** How the picture is drawn. */
  output: string[];
  onStart?: FFmpegRun['onStart'];
}

/**
 * Draws one frame of a film and tells whether there was one: then the picture is whole, else it
 * stays as it was. Where no frame comes FFmpeg may fail or not, by its version. Rejects when the
 * film takes too long to read, as on a drive that went away, and on a full disk.
 */
export const grabFrame = (
  { film, entry, output, onStart }: Frame,
  picture: string,
): Promise<boolean> =>
  withWorkFile(workPath(picture), async (work) => {
    const inputs = [{ file: film, options: entry }];
    try {
      await runFFmpeg({
        ...{ inputs, onStart, timeoutMs: LOST_AFTER_MS },
        output: [...output, work],
      });
    } catch (error) {
      if (error instanceof MediaToolError && !error.isLate && !ranOutOfSpace(error.errors))
        return false;
      throw error;
    }
    if (!(await sizeOf(work))) return false;
    await rename(work, picture);
    return true;
  });
