import type { Readable } from 'node:stream';
import { ranOutOfSpace } from '../tools/ffmpeg.ts';
import { runProgram } from '../tools/run-program.ts';

export type ReportFraction = (fraction: number) => void;

const KEPT_LINE = 4096;

/**
 * Reads what FFmpeg writes with `-progress pipe:1` as the rising part of one pass. It stays below 1:
 * the last frame encoded is not yet a film saved.
 */
const readProgress = (
  duration: number,
  report: ReportFraction | undefined,
): ((chunk: Buffer | string) => void) => {
  if (!report || !(duration > 0)) return () => {};
  let unfinished = '';
  let reported = 0;
  return (chunk) => {
    const lines = (unfinished + chunk).split(/\r?\n/);
    unfinished = (lines.pop() ?? '').slice(-KEPT_LINE);
    for (const line of lines) {
      const microseconds = /^out_time_us=(\d+)$/.exec(line)?.[1];
      const fraction = Math.min(0.999, Number(microseconds) / 1_000_000 / duration);
      if (!(fraction > reported)) continue;
      reported = fraction;
      try {
        report(fraction);
      } catch {
        // Reporting never fails a render.
      }
    }
  };
};

/** Follows a running FFmpeg by its standard output, which is read to its end in any case. */
export const observeFFmpegProgress = (
  stream: Readable | null | undefined,
  duration: number,
  report?: ReportFraction,
): void => {
  stream?.on('data', readProgress(duration, report));
};

/** One FFmpeg pass over so many seconds of media; rejects unless it ended well by itself. */
export const runFFmpeg = async (
  ffmpeg: string,
  args: string[],
  duration: number,
  report?: ReportFraction,
): Promise<void> => {
  const progress = report ? ['-progress', 'pipe:1', '-nostats'] : [];
  const { code, errors } = await runProgram(ffmpeg, [...progress, ...args], {
    onOutput: readProgress(duration, report),
  });
  if (code !== 0 || ranOutOfSpace(errors))
    throw new Error(errors || `ffmpeg exited with code ${code}`);
};
