import { withWorkFile, workPath } from '../files/publish.ts';
import { getFFmpegPaths, ranOutOfSpace } from '../tools/ffmpeg.ts';
import { runProgram } from '../tools/run-program.ts';

export const STALLED = 'Footage preparation stopped progressing';

const STALL_MS = 120_000;
const KEPT_ERRORS = 1200;

const videoCodec =
  process.platform === 'darwin'
    ? ['-c:v', 'h264_videotoolbox', '-b:v', '1200k']
    : ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '26'];

const PROGRESS = ['-y', '-nostats', '-stats_period', '0.25', '-progress', 'pipe:1'];

/** The service transcribes the camera's sound, so the proxy keeps a small track of it. */
const proxyArguments = (source: string, target: string, keepUnturned: string[]): string[] => [
  ...[...PROGRESS, ...keepUnturned, '-i', source, '-vf', 'scale=-2:480', ...videoCodec],
  ...['-ac', '1', '-c:a', 'aac', '-b:a', '64k', '-movflags', '+faststart', '-f', 'mp4', target],
];

/** Answers each complete line of the program's output, whatever pieces it arrives in. */
const byLine = (take: (line: string) => void) => {
  let rest = '';
  return (chunk: Buffer): void => {
    const lines = (rest + chunk.toString('latin1')).split(/\r?\n/);
    rest = lines.pop() ?? '';
    for (const line of lines) take(line);
  };
};

/** Runs FFmpeg as long as the time it has converted keeps rising. */
const convert = async (
  args: string[],
  onSeconds: (seconds: number) => void,
  stallMs: number,
): Promise<void> => {
  const stop = new AbortController();
  let timer: NodeJS.Timeout | undefined;
  // Settles by itself: a program that waits for a lost drive cannot be killed at once.
  const stalled = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => {
      stop.abort();
      reject(new Error(STALLED));
    }, stallMs);
  });
  let furthest = 0;
  const onOutput = byLine((line) => {
    // Both names carry microseconds.
    const time = /^out_time_[um]s=(\d+)$/.exec(line)?.[1];
    if (time === undefined) return;
    onSeconds(Number(time) / 1e6);
    if (Number(time) <= furthest) return;
    furthest = Number(time);
    timer?.refresh();
  });
  try {
    const options = { signal: stop.signal, onOutput };
    const run = runProgram(getFFmpegPaths().ffmpeg, args, options);
    const { code, errors } = await Promise.race([run, stalled]);
    if (code !== 0 || ranOutOfSpace(errors))
      throw new Error(errors.slice(-KEPT_ERRORS) || `ffmpeg exit ${code}`);
  } finally {
    clearTimeout(timer);
  }
};

let displayRotation: Promise<boolean> | undefined;

const knowsDisplayRotation = (): Promise<boolean> => {
  displayRotation ??= runProgram(getFFmpegPaths().ffmpeg, ['-hide_banner', '-h', 'full']).then(
    ({ output }) => output.includes('-display_rotation'),
  );
  displayRotation.catch(() => {
    displayRotation = undefined;
  });
  return displayRotation;
};

/**
 * The arguments of FFmpeg's runs for one proxy. An older FFmpeg passes the source's rotation tag on;
 * only a second run over the streams drops it, for which the first leaves its result in between.
 */
export const proxyCommands = async (
  source: string,
  target: string,
  between: string,
): Promise<string[][]> => {
  if (await knowsDisplayRotation()) {
    return [proxyArguments(source, target, ['-display_rotation', '0'])];
  }
  const untag = ['-i', between, '-c', 'copy', '-metadata:s:v:0', 'rotate=0'];
  return [
    proxyArguments(source, between, ['-noautorotate']),
    [...PROGRESS, ...untag, '-movflags', '+faststart', '-f', 'mp4', target],
  ];
};

/** Makes a proxy whose pixels are as they were coded, without a rotation tag. */
export const encodeProxy = (
  source: string,
  target: string,
  onSeconds: (seconds: number) => void,
  stallMs = STALL_MS,
): Promise<void> =>
  withWorkFile(workPath(target), async (between) => {
    const commands = await proxyCommands(source, target, between);
    for (const [index, args] of commands.entries()) {
      await convert(args, index === 0 ? onSeconds : () => {}, stallMs);
    }
  });
