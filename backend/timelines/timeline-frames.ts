import { nearestFrame } from '../../common/films/shot-start.ts';

/** Seconds as frames of the timeline. */
export type ToFrames = (seconds: number) => number;

export const framesAt =
  (fps: number): ToFrames =>
  (seconds) =>
    nearestFrame(seconds * fps);
