import type { ProbedStream } from './probe-media.ts';

/** Frames a second of a number or a text such as "30000/1001"; 0 when they are unknown. */
export const readFrameRate = (told: number | string | undefined): number => {
  const [frames = 0, seconds = 1] = String(told).split('/').map(Number);
  return frames > 0 && seconds > 0 ? frames / seconds : 0;
};

/** How fast a picture plays, 0 when unknown: on average, or else by the clock that it was stored with. */
export const playbackRate = (picture: ProbedStream | undefined): number =>
  readFrameRate(picture?.avg_frame_rate) || readFrameRate(picture?.r_frame_rate);
