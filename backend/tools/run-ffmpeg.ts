import { getFFmpegPaths, ranOutOfSpace } from './ffmpeg.ts';
import { readProgress } from './ffmpeg-progress.ts';
import { inputArguments, type MediaInput } from './media-input.ts';
import { MediaToolError } from './media-tool-error.ts';
import { type ProgramOptions, runProgram } from './run-program.ts';

export interface FFmpegRun
  extends Pick<ProgramOptions, 'signal' | 'timeoutMs' | 'keptErrors' | 'onOutput'> {
  inputs: MediaInput[];
  /** All that follows the inputs: filters, encoders, and the file to write, or `-` for `output`. */
  output: string[];
  /** Seconds that this run encodes, against which its progress is measured. */
  seconds?: number;
  /**
   * Hears the rising part that is done. It stays below 1: the last frame encoded is not yet a film
   * saved. Not for runs that write to `-`.
   */
  onProgress?: (fraction: number) => void;
  /** Ends a run whose encoded time has not risen for so long, as when its drive went away. */
  stallMs?: number;
  /** Tells in `log` also what filters find, such as silences. */
  verbose?: boolean;
}

export interface FFmpegResult {
  /** What it wrote to `-`, unless `onOutput` took it. */
  output: Buffer;
  log: string;
}

/** Calls `onStall` unless `rose` is called again in time. */
const watchFor = (stallMs: number | undefined, onStall: () => void) => {
  const timer = stallMs ? setTimeout(onStall, stallMs) : undefined;
  return { rose: () => timer?.refresh(), end: () => clearTimeout(timer) };
};

/** What follows the program's name when it does so by hand. */
export const ffmpegArguments = async (run: FFmpegRun): Promise<string[]> => {
  const isHeard = run.onProgress || run.stallMs;
  const inputs = await Promise.all(run.inputs.map(inputArguments));
  return [
    ...['-y', '-hide_banner', '-nostats', '-v', run.verbose ? 'info' : 'error'],
    ...(isHeard ? ['-stats_period', '0.25', '-progress', 'pipe:1'] : []),
    ...inputs.flat(),
    ...run.output,
  ];
};

/**
 * One run of FFmpeg. Rejects with a `MediaToolError` unless it ended well by itself, and with the
 * signal's reason once that is aborted.
 */
export const runFFmpeg = async (run: FFmpegRun): Promise<FFmpegResult> => {
  const { seconds = 0, signal, onProgress, stallMs } = run;
  const args = await ffmpegArguments(run);
  signal?.throwIfAborted();

  const stalled = new AbortController();
  const watch = watchFor(stallMs, () => stalled.abort());
  const hear = readProgress((encoded) => {
    watch.rose();
    if (!(seconds > 0)) return;
    try {
      onProgress?.(Math.min(0.999, encoded / seconds));
    } catch {
      // Reporting never fails a render.
    }
  });
  try {
    const { output, ...ended } = await runProgram(getFFmpegPaths().ffmpeg, args, {
      timeoutMs: run.timeoutMs,
      keptErrors: run.keptErrors,
      onOutput: onProgress || stallMs ? hear : run.onOutput,
      signal: signal ? AbortSignal.any([signal, stalled.signal]) : stalled.signal,
    });
    signal?.throwIfAborted();
    const timedOut = ended.timedOut || stalled.signal.aborted;
    if (timedOut || ended.code !== 0 || ranOutOfSpace(ended.errors))
      throw new MediaToolError('ffmpeg', { ...ended, timedOut });
    return { output, log: ended.errors };
  } finally {
    watch.end();
  }
};
