import { availableParallelism } from 'node:os';
import { withoutTeeth } from '../tools/filters.ts';
import { LOST_AFTER_MS, runFFmpeg } from '../tools/run-ffmpeg.ts';
import { assertUnchanged, type Source, type SourceVersion } from './sources.ts';

/** Among others a shot is too short for many threads to pay: they take turns at it, and need memory. */
const USUAL_THREADS = 2;
export const SHOTS_AT_ONCE = Math.max(3, Math.ceil(availableParallelism() / 2));

/**
 * Lets films be joined without encoding them again: their encoder takes no setting from what the
 * picture shows, and no frame waits for a later one.
 */
export const JOINABLE = ['-bf', '0', '-pix_fmt', 'yuv420p', '-movflags', '+faststart'];

export const X264 = ['-c:v', 'libx264', '-x264-params', 'stitchable=1:chromaloc=0'];

type ClipSource = SourceVersion & Partial<Pick<Source, 'isInterlaced'>>;

interface ShotRun {
  /** A clip with the options that belong in front of it, or a picture that FFmpeg makes itself. */
  input: { source: ClipSource; options: string[] } | { lavfi: string };
  filters: string;
  frames: number;
  fps: number;
  encoder: string[];
  target: string;
  /** More pay where few shots are rendered at once. */
  threads?: number;
  signal?: AbortSignal;
  onProgress?: (fraction: number) => void;
}

/** Writes exactly so many frames, without sound. */
export const renderShot = async (shot: ShotRun): Promise<void> => {
  const { input, filters, frames, fps, encoder, target, signal, onProgress } = shot;
  const threads = ['-threads', String(shot.threads ?? USUAL_THREADS)];
  const isClip = 'source' in input;
  const picture = withoutTeeth(isClip && input.source.isInterlaced) + filters;
  const run = runFFmpeg({
    inputs: [
      isClip
        ? { file: input.source.path, options: [...threads, ...input.options] }
        : { ...input, options: threads },
    ],
    output: [
      ...['-map', '0:v:0', '-map_metadata', '-1', '-vf', picture, '-frames:v', String(frames)],
      ...[...encoder, ...threads, ...JOINABLE, target],
    ],
    seconds: frames / fps,
    signal,
    onProgress,
    stallMs: LOST_AFTER_MS,
  });
  // To FFmpeg a drive that went away can look like the end of the clip.
  await run.finally(() => isClip && assertUnchanged(input.source));
};
