import { withWorkFile, workPath } from '../files/publish.ts';
import { scaleOriginal } from '../renders/original-pictures.ts';
import { getFFmpegPaths } from '../tools/ffmpeg-paths.ts';
import { MediaToolError } from '../tools/media-tool-error.ts';
import { type FFmpegRun, runFFmpeg } from '../tools/run-ffmpeg.ts';
import { runProgram } from '../tools/run-program.ts';

export const STALLED = 'Footage preparation stopped progressing';

const STALL_MS = 120_000;
const KEPT_ERRORS = 1200;

const videoCodec =
  process.platform === 'darwin'
    ? ['-c:v', 'h264_videotoolbox', '-b:v', '1200k']
    : ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '26'];

const MP4 = ['-movflags', '+faststart', '-f', 'mp4'];

const SIZE = 'scale=-2:480';

/** The service transcribes the camera's sound, so the proxy keeps a small track of it. */
const conversion = async (
  source: string,
  target: string,
  keepUnturned: string[],
): Promise<FFmpegRun> => ({
  inputs: [{ file: source, options: keepUnturned }],
  output: [
    ...['-vf', await scaleOriginal(source, SIZE), ...videoCodec],
    ...['-ac', '1', '-c:a', 'aac', '-b:a', '64k', ...MP4, target],
  ],
});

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
 * FFmpeg's runs for one proxy. An older FFmpeg passes the source's rotation tag on; only a second
 * run over the streams drops it, for which the first leaves its result in between.
 */
export const proxyRuns = async (
  source: string,
  target: string,
  between: string,
): Promise<[FFmpegRun, ...FFmpegRun[]]> => {
  if (await knowsDisplayRotation())
    return [await conversion(source, target, ['-display_rotation', '0'])];
  const untagged = ['-c', 'copy', '-metadata:s:v:0', 'rotate=0', ...MP4, target];
  return [
    await conversion(source, between, ['-noautorotate']),
    { inputs: [{ file: between }], output: untagged },
  ];
};

interface Encode {
  source: string;
  target: string;
  /** The source's length. */
  seconds: number;
  onProgress?: (fraction: number) => void;
  stallMs?: number;
}

/** Makes a proxy whose pixels are as they were coded, without a rotation tag. */
export const encodeProxy = (encode: Encode): Promise<void> =>
  withWorkFile(workPath(encode.target), async (between) => {
    const { source, target, seconds, onProgress, stallMs = STALL_MS } = encode;
    const [convert, ...rest] = await proxyRuns(source, target, between);
    const limits = { stallMs, keptErrors: KEPT_ERRORS };
    try {
      await runFFmpeg({ ...convert, ...limits, seconds, onProgress });
      for (const run of rest) await runFFmpeg({ ...run, ...limits });
    } catch (error) {
      if (!(error instanceof MediaToolError)) throw error;
      throw new Error(error.isLate ? STALLED : error.errors || `ffmpeg exit ${error.code}`);
    }
  });
