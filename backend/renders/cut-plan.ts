import { FILM_FPS } from '../../common/films/frame-rate.ts';

/** How much of a film a cut fills, and how much of its source it may use for that. */

/** Slow motion may use this much of its source, however long the cut is. */
const SLOW_SOURCE_SECONDS = 2;

interface Timing {
  /** Seconds of the film. */
  duration: number;
  speed?: number;
  sourceDuration?: number;
}

export const speedOf = (speed: number | undefined): number => (speed && speed > 0 ? speed : 1);

/** Seconds of source that a shot may use. */
export const usedSource = ({ duration, speed, sourceDuration }: Timing): number => {
  const rate = speedOf(speed);
  const whole = duration * Math.max(1, rate);
  const given = sourceDuration && sourceDuration > 0 ? sourceDuration : whole;
  return Math.max(0.04, Math.min(rate < 1 ? SLOW_SOURCE_SECONDS : whole, given));
};

export const framesOf = (seconds: number): number => Math.max(1, Math.round(seconds * FILM_FPS));

/** Seconds that cuts fill together. */
export const lengthOf = (cuts: { dur: number }[]): number =>
  cuts.reduce((frames, { dur }) => frames + framesOf(dur), 0) / FILM_FPS;
