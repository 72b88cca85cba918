import { FILM_FPS } from './frame-rate.ts';

/** Halves upward, also where a sum of decimals misses one by a hair. */
export const nearestFrame = (frames: number): number => Math.max(0, Math.round(frames + 1e-6) || 0);

/**
 * The second of its source at which a shot begins. Editors count it in the film's own frames, as the
 * source plays at the shot's speed: begun between two of them, a film would show pictures of fast
 * cameras that no timeline can name.
 */
export const shotStart = (seconds: number, speed = 1, fps = FILM_FPS): number =>
  (nearestFrame((seconds * fps) / speed) * speed) / fps;
