import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { frameAt } from './film-frames.ts';

const twoDigits = (number: number): string => String(number).padStart(2, '0');

/** Minutes, seconds and frames: 01:15.12. */
export const formatTimecode = (seconds: number, rate = FILM_FPS): string => {
  const time = seconds > 0 && Number.isFinite(seconds) ? seconds : 0;
  const frames = frameAt(time, rate);
  const whole = Math.floor(frames / rate);
  return `${twoDigits(Math.floor(whole / 60))}:${twoDigits(whole % 60)}.${twoDigits(frames % rate)}`;
};

export const formatStudioSeconds = (seconds: number): string =>
  Number.isFinite(seconds) ? `${seconds.toFixed(seconds >= 10 ? 1 : 2)}s` : '';

/** Without the zeros and the point that say nothing: 0.5, 1.25, 2. */
export const formatSpeed = (speed: number): string => String(Number(speed.toFixed(2)));

/** The empty text where nobody knows it. */
export const formatShotDuration = (seconds: number): string =>
  seconds > 0 ? `${Math.floor(seconds / 60)}:${twoDigits(Math.floor(seconds % 60))}` : '';
