import type { MediaInput } from '../tools/media-input.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';

/** A drive that went away lets FFmpeg wait for ever. */
const STALL_MS = 120_000;

/**
 * Lets films be joined without encoding them again: their encoder takes no setting from what the
 * picture shows, and no frame waits for a later one.
 */
const JOINABLE = ['-bf', '0', '-pix_fmt', 'yuv420p', '-movflags', '+faststart'];

export const X264 = ['-c:v', 'libx264', '-x264-params', 'stitchable=1:chromaloc=0'];

interface ShotRun {
  input: MediaInput;
  filters: string;
  frames: number;
  fps: number;
  encoder: string[];
  target: string;
  onProgress?: (fraction: number) => void;
}

/** Writes exactly so many frames, without sound. */
export const renderShot = async (shot: ShotRun): Promise<void> => {
  const { input, filters, frames, fps, encoder, target, onProgress } = shot;
  await runFFmpeg({
    inputs: [input],
    output: [
      ...['-map', '0:v:0', '-vf', filters, '-frames:v', String(frames)],
      ...[...encoder, ...JOINABLE, target],
    ],
    seconds: frames / fps,
    onProgress,
    stallMs: STALL_MS,
  });
};
