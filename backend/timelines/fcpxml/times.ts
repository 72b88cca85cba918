import { nearestFrame } from '../../../common/films/shot-start.ts';
import { element } from '../timeline-text.ts';

/** Final Cut Pro takes only times that are whole frames of their clock, written as exact fractions. */

/** One frame lasts `num`/`den` seconds. */
export interface Rational {
  num: number;
  den: number;
  /** As names of formats tell it. */
  fps: number;
}

const NTSC_RATES = [
  { num: 1001, den: 24_000, fps: 23.976 },
  { num: 1001, den: 30_000, fps: 29.97 },
  { num: 1001, den: 48_000, fps: 47.952 },
  { num: 1001, den: 60_000, fps: 59.94 },
  { num: 1001, den: 120_000, fps: 119.88 },
];

export const fcpRational = (fps: number): Rational => {
  const ntsc = NTSC_RATES.find((rate) => Math.abs(rate.fps - fps) <= 0.02);
  const whole = Math.max(1, Math.round(fps));
  return ntsc ?? { num: 100, den: whole * 100, fps: whole };
};

export const framesOf = (seconds: number, { num, den }: Rational): number =>
  nearestFrame((seconds * den) / num);

export const secondsOf = (frames: number, { num, den }: Rational): number => (frames * num) / den;

/** Keeps a length that misses its last frame by a hair from losing it. */
const HAIR = 1e-6;

/** How many whole frames lie within a length. */
export const wholeFrames = (seconds: number, { num, den }: Rational): number =>
  Math.max(0, Math.floor((seconds * den) / num + HAIR));

export const frameTime = (frames: number, { num, den }: Rational): string =>
  `${frames * num}/${den}s`;

export const fcpTime = (seconds: number, rate: Rational): string =>
  frameTime(framesOf(seconds, rate), rate);

const greatestDivisor = (a: number, b: number): number => (b === 0 ? a : greatestDivisor(b, a % b));

type FrameCount = [frames: number, rate: Rational];

/** A place on one clock, and frames of another after it, exactly. */
export const timeAfter = ([place, rate]: FrameCount, [frames, clock]: FrameCount): string => {
  const den = (rate.den / greatestDivisor(rate.den, clock.den)) * clock.den;
  const time = place * rate.num * (den / rate.den) + frames * clock.num * (den / clock.den);
  const common = greatestDivisor(den / rate.den, Math.abs(time));
  return `${time / common}/${den / common}s`;
};

/** The rates that FCPXML has names for, by their frames a second. */
const NAMED_RATES: Record<number, string> = {
  ...{ 23.976: '23.98', 24: '24', 25: '25', 29.97: '29.97', 30: '30' },
  ...{ 47.952: '47.95', 48: '48', 50: '50', 59.94: '59.94', 60: '60' },
};

/**
 * Keeps a source of another rate at its own speed: Final Cut Pro would play 24 frames a second as 25,
 * and the picture would leave its sound behind.
 */
export const conformXml = (source: Rational, sequence: Rational): string =>
  source.fps === sequence.fps
    ? ''
    : element('conform-rate', { scaleEnabled: 0, srcFrameRate: NAMED_RATES[source.fps] });
