import { ENVELOPE_RATE } from './envelope.ts';
import { runningSums } from './normalize.ts';
import { type SyncReference, spectraOf, transformOf } from './sync-reference.ts';

/** Two seconds: less tells nothing. */
export const FEWEST_VALUES = 200;

const SHORTEST_TRANSFORM = 2 ** 13;

interface Lags {
  first: number;
  /** One for each lag from the first on. */
  sums: Float64Array;
}

/** The sums of the probe's values times the reference's that lie so much later. */
const productSums = (probe: Float64Array, reference: SyncReference): Lags => {
  let length = SHORTEST_TRANSFORM;
  while (length < 2 * probe.length) length *= 2;
  const transform = transformOf(length);
  const padded = new Float64Array(length);
  padded.set(probe);
  const spectrum = new Float64Array(2 * length);
  transform.realTransform(spectrum, padded);
  transform.completeSpectrum(spectrum);

  const stretches = spectraOf(reference, length);
  const sums = new Float64Array(stretches.length * length);
  const crossed = new Float64Array(2 * length);
  const products = new Float64Array(2 * length);
  for (const [index, stretch] of stretches.entries()) {
    for (let at = 0; at < 2 * length; at += 2) {
      const real = stretch[at] as number;
      const imaginary = stretch[at + 1] as number;
      const probeReal = spectrum[at] as number;
      const probeImaginary = spectrum[at + 1] as number;
      crossed[at] = real * probeReal + imaginary * probeImaginary;
      crossed[at + 1] = imaginary * probeReal - real * probeImaginary;
    }
    transform.inverseTransform(products, crossed);
    const from = index * length;
    const half = length / 2;
    for (let lag = 0; lag < half; lag++) {
      sums[from + lag] = products[2 * lag] as number;
      sums[from + half + lag] = products[2 * lag + 1] as number;
    }
  }
  return { first: -length / 2, sums };
};

/** Below this part of the usual, all that moves in the reference is rounding. */
const STILL = 1e-6;

/**
 * Turns the sums of products into how alike both recordings are at each lag: 1 for the same sound,
 * less where the reference covers only some of the probe.
 */
const toLikeness = ({ first, sums }: Lags, probe: Float64Array, reference: SyncReference): void => {
  const { values, squares } = reference.sums;
  const own = runningSums(probe);
  const length = probe.length;
  const squaresOfOwn = probe.reduce((sum, value) => sum + value * value, 0);
  const power = squaresOfOwn - (own[length] as number) ** 2 / length + 1e-9;
  for (let at = 0; at < sums.length; at++) {
    const lag = first + at;
    const from = Math.max(0, -lag);
    const to = Math.min(length, values.length - 1 - lag);
    const count = to - from;
    const product = sums[at] as number;
    sums[at] = 0;
    if (count < FEWEST_VALUES) continue;
    const sum = (values[to + lag] as number) - (values[from + lag] as number);
    const moves =
      (squares[to + lag] as number) - (squares[from + lag] as number) - (sum * sum) / count;
    if (moves < STILL * count) continue;
    const ownSum = (own[to] as number) - (own[from] as number);
    sums[at] = (product - (sum * ownSum) / count) / Math.sqrt(moves * power);
  }
};

/** Places nearer to the best one than 2.5 s are the same. */
const SAME_PLACE = 250;

const highest = (values: Float64Array, from: number, to: number): number => {
  let best = from;
  for (let at = from + 1; at < to; at++)
    if ((values[at] as number) > (values[best] as number)) best = at;
  return best;
};

/** How far beside the highest value the top of the curve through it and its neighbours lies. */
export const summitOf = (values: ArrayLike<number>, peak: number): number => {
  const [before = 0, top = 0, behind = 0] = [values[peak - 1], values[peak], values[peak + 1]];
  const bend = before - 2 * top + behind;
  return bend < 0 ? (before - behind) / (2 * bend) : 0;
};

export interface Place {
  /** Seconds of the reference at which the probe begins. */
  offset: number;
  likeness: number;
  /** The likeness of the best place elsewhere. */
  rival: number;
}

export const correlate = (probe: Float64Array, reference: SyncReference): Place => {
  const lags = productSums(probe, reference);
  toLikeness(lags, probe, reference);
  const { first, sums } = lags;
  const peak = highest(sums, 0, sums.length);
  const before = highest(sums, 0, Math.max(1, peak - SAME_PLACE));
  const behind = highest(sums, Math.min(sums.length - 1, peak + SAME_PLACE + 1), sums.length);
  const likeness = sums[peak] as number;
  return {
    offset: (first + peak + summitOf(sums, peak)) / ENVELOPE_RATE,
    likeness,
    rival: Math.max(sums[before] as number, sums[behind] as number),
  };
};

/** How alike two normalised envelopes are where they overlap; 0 when that is too short to tell. */
export const alignmentScore = (
  probe: Float64Array,
  reference: Float64Array,
  offset: number,
): number => {
  const lag = Math.round(offset * ENVELOPE_RATE);
  const [from, to] = [Math.max(0, -lag), Math.max(0, lag)];
  const count = Math.min(probe.length - from, reference.length - to);
  if (count < FEWEST_VALUES) return 0;
  const meanOf = (values: Float64Array, start: number) => {
    let sum = 0;
    for (let at = start; at < start + count; at++) sum += values[at] as number;
    return sum / count;
  };
  const [mean, otherMean] = [meanOf(probe, from), meanOf(reference, to)];
  let [common, power, otherPower] = [0, 0, 0];
  for (let at = 0; at < count; at++) {
    const value = (probe[from + at] as number) - mean;
    const other = (reference[to + at] as number) - otherMean;
    common += value * other;
    power += value ** 2;
    otherPower += other ** 2;
  }
  const norm = Math.sqrt(power * otherPower);
  return norm > 1e-9 ? common / norm : 0;
};
