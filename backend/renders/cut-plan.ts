import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { nearestFrame } from '../timelines/timeline-frames.ts';

/** How much of a film a cut fills, where in its source it begins, and how much of that it may use. */

/** Slow motion may use this much of its source, however long the cut is. */
const SLOW_SOURCE_SECONDS = 2;

interface Timing {
  /** Seconds of the film. */
  duration: number;
  speed?: number;
  sourceDuration?: number;
}

export const speedOf = (speed: number | undefined): number => (speed && speed > 0 ? speed : 1);

/**
 * The second of its source at which a shot begins. Editors count it in the film's own frames, as the
 * source plays at the shot's speed: begun between two of them, a film would show pictures of fast
 * cameras that no timeline can name.
 */
export const shotStart = (seconds: number, speed = 1, fps = FILM_FPS): number =>
  (nearestFrame((seconds * fps) / speed) * speed) / fps;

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
