import { clamp } from '../../shared/clamp.ts';

/** The shape drawn for a song on the timeline: it depends on the clip's length alone. */

const LEAST_POINTS = 32;
const MOST_POINTS = 256;
const PX_PER_POINT = 3;
const HEIGHT_SHARE = 0.85;
const UNKNOWN_LENGTH = 60;

export const pointsFor = (width: number): number =>
  clamp(Math.floor(width / PX_PER_POINT), LEAST_POINTS, MOST_POINTS);

/** From 0 to 1, as far up as down. */
export const placeholderPeaks = (count: number, length = UNKNOWN_LENGTH): number[] =>
  Array.from({ length: count }, (_, bar) => {
    const base = Math.sin((Math.PI * bar) / count) * 0.9 + 0.1;
    const wobble = Math.sin(2.1 * bar) * Math.cos(0.9 * bar + length) * 0.4;
    const value = (base * (0.5 + wobble) + 0.05) * (0.8 + 0.2 * Math.sin(0.3 * bar));
    return Math.min(1, value);
  });

/** One closed outline in a box of so many units by 100. */
export const waveOutline = (peaks: number[]): string => {
  const at = (index: number, side: 1 | -1) =>
    `${index},${(50 - side * (peaks[index] ?? 0) * HEIGHT_SHARE * 50).toFixed(1)}`;
  const upper = peaks.map((_, index) => at(index, 1));
  const lower = peaks.map((_, index) => at(index, -1)).reverse();
  return `M0,50L${[...upper, ...lower].join(' ')}Z`;
};
