import {
  type FFmpegResult,
  type FFmpegRun,
  LOST_AFTER_MS,
  runFFmpeg,
} from '../tools/run-ffmpeg.ts';
import { whileUnchanged } from './sources.ts';

/** FFmpeg at work on files that lie on the user's drives. */
export const runOnOriginals = (run: FFmpegRun): Promise<FFmpegResult> => {
  const files = run.inputs.flatMap((input) => ('file' in input ? input.file : []));
  return whileUnchanged(files, () => runFFmpeg({ stallMs: LOST_AFTER_MS, ...run }));
};
