/** Seconds as frames of the timeline. */
export type ToFrames = (seconds: number) => number;

/** Halves upward, also where a sum of decimals misses one by a hair. */
export const nearestFrame = (frames: number): number => Math.max(0, Math.round(frames + 1e-6) || 0);

export const framesAt =
  (fps: number): ToFrames =>
  (seconds) =>
    nearestFrame(seconds * fps);
