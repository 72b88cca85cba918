import { stat } from 'node:fs/promises';
import { getFFmpegPaths } from './ffmpeg-paths.ts';
import { readProgress } from './ffmpeg-progress.ts';
import { withShortGraph } from './long-graphs.ts';
import { inputArguments, type MediaInput } from './media-input.ts';
import { leftUnfinished, MediaToolError } from './media-tool-error.ts';
import { type ProgramOptions, runProgram } from './run-program.ts';
import { createTimeLimit } from './time-limit.ts';

/**
 * A drive that went away lets FFmpeg wait for ever; no work on a source is silent for so long. On a
 * computer at its limit the shortest look at a file takes a quarter of a minute.
 */
export const LOST_AFTER_MS = 120_000;

export interface FFmpegRun
  extends Pick<
    ProgramOptions,
    'signal' | 'timeoutMs' | 'keptErrors' | 'feed' | 'onOutput' | 'onStart'
  > {
  inputs: MediaInput[];
  /** All that follows the inputs: filters, encoders, and the file to write, or `-` for `output`. */
  output: string[];
  /** Seconds that this run encodes, against which its progress is measured. */
  seconds?: number;
  /**
   * Hears the rising part that is done. It stays below 1: the last frame encoded is not yet a film
   * saved. Not for runs whose output is taken here.
   */
  onProgress?: (fraction: number) => void;
  /**
   * Ends a run that has told of no progress and written nothing for so long, as when its drive went
   * away.
   */
  stallMs?: number;
  /** Tells in `log` also what filters find, such as silences. */
  verbose?: boolean;
}

export interface FFmpegResult {
  /** What it wrote to `-`, unless `onOutput` took it. */
  output: Buffer;
  log: string;
}

/** Whether its own output is free to carry its progress. */
const tellsProgress = ({ onOutput, onProgress, stallMs }: FFmpegRun): boolean =>
  !onOutput && Boolean(onProgress || stallMs);

/** What follows the program's name when it does so by hand. */
export const ffmpegArguments = (run: FFmpegRun): string[] => {
  const inputs = run.inputs.map(inputArguments);
  return [
    ...['-y', '-hide_banner', '-nostats', '-v', run.verbose ? 'info' : 'error'],
    ...(tellsProgress(run) ? ['-stats_period', '0.25', '-progress', 'pipe:1'] : []),
    ...inputs.flat(),
    ...run.output,
  ];
};

const versionOf = (file: string): Promise<string> =>
  stat(file).then(
    ({ size, mtimeMs }) => `${size} ${mtimeMs}`,
    () => '',
  );

/** Calls `onChange` for as long as a file is being written. */
const watchFile = (file: string, everyMs: number, onChange: () => void): (() => void) => {
  let known = '';
  let isLooking = false;
  const look = async () => {
    // A drive that went away may never answer.
    if (isLooking) return;
    isLooking = true;
    const version = await versionOf(file);
    isLooking = false;
    if (version !== known) onChange();
    known = version;
  };
  const timer = setInterval(look, everyMs);
  return () => clearInterval(timer);
};

/** Ends after so long without a sign of life; for ever patient without a limit. */
const createPatience = ({ stallMs, output }: FFmpegRun) => {
  const end = new AbortController();
  if (!stallMs) return { ended: end.signal, renew: () => {}, forget: () => {} };
  const { renew, forget } = createTimeLimit(stallMs, () => end.abort());
  // At its end FFmpeg moves all of a long film to make room for its index, and tells nothing.
  const stopWatching = watchFile(output.at(-1) ?? '', stallMs / 10, renew);
  return {
    ended: end.signal,
    renew,
    forget: () => {
      stopWatching();
      forget();
    },
  };
};

/**
 * One run of FFmpeg. Rejects with a `MediaToolError` unless it ended well by itself, and with the
 * signal's reason once that is aborted.
 */
export const runFFmpeg = async (run: FFmpegRun): Promise<FFmpegResult> => {
  const { seconds = 0, signal, onProgress, onOutput } = run;
  signal?.throwIfAborted();

  const patience = createPatience(run);
  const hear = readProgress((encoded) => {
    patience.renew();
    if (!(seconds > 0)) return;
    try {
      onProgress?.(Math.min(0.999, encoded / seconds));
    } catch {
      // Reporting never fails a render.
    }
  });
  const pass = async (chunk: Buffer) => {
    patience.renew();
    await onOutput?.(chunk);
  };
  try {
    const options = {
      timeoutMs: run.timeoutMs,
      keptErrors: run.keptErrors,
      onStart: run.onStart,
      feed: run.feed,
      onOutput: tellsProgress(run) ? hear : onOutput && pass,
      signal: signal ? AbortSignal.any([signal, patience.ended]) : patience.ended,
    };
    const { output, ...ended } = await withShortGraph(ffmpegArguments(run), (args) =>
      runProgram(getFFmpegPaths().ffmpeg, args, options),
    );
    signal?.throwIfAborted();
    const timedOut = ended.timedOut || patience.ended.aborted;
    if (timedOut || ended.code !== 0 || leftUnfinished(ended.errors))
      throw new MediaToolError('ffmpeg', { ...ended, timedOut });
    return { output, log: ended.errors };
  } finally {
    patience.forget();
  }
};
