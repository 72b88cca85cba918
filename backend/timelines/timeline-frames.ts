/** Seconds as frames of the timeline. */
export type ToFrames = (seconds: number) => number;

export const framesAt =
  (fps: number): ToFrames =>
  (seconds) =>
    Math.max(0, Math.round(seconds * fps) || 0);
