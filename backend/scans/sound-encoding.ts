import { rename } from 'node:fs/promises';
import { flushFile, withWorkFile, workPath } from '../files/publish.ts';
import { sizeOf } from '../files/size-of.ts';
import { MediaToolError, ranOutOfSpace } from '../tools/media-tool-error.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';

const KEPT_ERRORS = 1200;
/** Long: a film's sound may end far before its picture, which is read all the same. */
const STALL_MS = 300_000;
const INTERRUPTED = 'Preparing the sound was interrupted.';

/**
 * Why an encode ended for a reason that says nothing of the sound in its source. To FFmpeg a drive
 * that went away can look like the end of the film.
 */
const interruption = async (
  source: string,
  failure: MediaToolError | null,
): Promise<string | null> => {
  if (!(await sizeOf(source))) return 'Connect the drive with the original files.';
  if (!failure) return null;
  if (ranOutOfSpace(failure.errors))
    return 'There is not enough free disk space to prepare the sound.';
  return failure.code === null || failure.code === 255 ? INTERRUPTED : null;
};

interface Encode {
  input: { options?: string[] } & ({ file: string } | { concatList: string });
  output: string[];
  target: string;
}

/** Null once the target is whole, else what FFmpeg said of the source, which may be nothing. */
export const encodeSound = ({ input, output, target }: Encode) =>
  withWorkFile(workPath(target), async (work): Promise<string | null> => {
    const source = 'file' in input ? input.file : input.concatList;
    let failure: MediaToolError | null = null;
    try {
      const run = { inputs: [input], output: [...output, work], stallMs: STALL_MS };
      await runFFmpeg({ ...run, keptErrors: KEPT_ERRORS });
    } catch (error) {
      if (!(error instanceof MediaToolError)) throw error;
      failure = error;
    }
    const interrupted = await interruption(source, failure);
    if (interrupted) throw new Error(interrupted);
    if (failure || !(await sizeOf(work))) return failure?.errors ?? '';
    // Half a sound can be read: nobody would miss what was said behind it.
    await flushFile(work);
    await rename(work, target);
    return null;
  });

/** Seconds, or 0 when there is no sound. */
export const soundLength = async (file: string): Promise<number> => {
  try {
    const { format } = await probeMedia(file, ['-show_entries', 'format=duration']);
    return Number(format.duration) || 0;
  } catch (error) {
    if (!(error instanceof MediaToolError)) throw error;
    if (error.code === null) throw new Error(INTERRUPTED);
    return 0;
  }
};
