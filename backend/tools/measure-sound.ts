import { LOST_AFTER_MS, runFFmpeg } from './run-ffmpeg.ts';

const KEPT_LOG = 8 * 1024 * 1024;

/** What a filter that measures tells of a file's sound, as FFmpeg's log. */
export const measureSound = async (file: string, filter: string): Promise<string> => {
  const output = ['-vn', '-af', filter, '-f', 'null', '-'];
  const limits = { keptErrors: KEPT_LOG, stallMs: LOST_AFTER_MS };
  return (await runFFmpeg({ inputs: [{ file }], output, verbose: true, ...limits })).log;
};
