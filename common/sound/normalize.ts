import { ENVELOPE_RATE } from './envelope.ts';

/** Sums of all values before each place, from which any stretch is summed at once. */
export const runningSums = (values: Float64Array): Float64Array => {
  const sums = new Float64Array(values.length + 1);
  let sum = 0;
  for (let at = 0; at < values.length; at++) {
    sum += values[at] as number;
    sums[at + 1] = sum;
  }
  return sums;
};

/** All speech and all music grow louder and softer within seconds: that tells no place from another. */
const SLOW = ENVELOPE_RATE;
/** A loud speech would drown all that is heard in the quiet beside it. */
const LEVEL = 10 * ENVELOPE_RATE;
/** Below this part of the usual power there is nothing to hear. */
const SILENCE = 0.01;

/** The mean around each place, out of running sums. */
const meansAround = (sums: Float64Array, reach: number): Float64Array => {
  const count = sums.length - 1;
  const means = new Float64Array(count);
  for (let at = 0; at < count; at++) {
    const from = Math.max(0, at - reach);
    const to = Math.min(count, at + reach + 1);
    means[at] = ((sums[to] as number) - (sums[from] as number)) / (to - from);
  }
  return means;
};

/** Leaves of an envelope what its recorder's distance and gain don't change. */
export const normalize = (envelope: Float64Array): Float64Array => {
  const means = meansAround(runningSums(envelope), SLOW);
  const values = new Float64Array(envelope.length);
  const squares = new Float64Array(envelope.length);
  for (let at = 0; at < values.length; at++) {
    const change = (envelope[at] as number) - (means[at] as number);
    values[at] = change;
    squares[at] = change * change;
  }
  const sums = runningSums(squares);
  const least = (SILENCE * (sums.at(-1) as number)) / values.length + 1e-9;
  const powers = meansAround(sums, LEVEL);
  for (let at = 0; at < values.length; at++)
    values[at] = (values[at] as number) / Math.sqrt((powers[at] as number) + least);
  return values;
};

/** Values over which sound rises. */
const RISE = 3;

/** An echo lets loudness last: when a sound was made is told by its rise alone. */
export const risesOf = (values: Float64Array): Float64Array => {
  const rises = new Float64Array(values.length);
  for (let at = RISE; at < values.length; at++)
    rises[at] = Math.max(0, (values[at] as number) - (values[at - RISE] as number));
  return rises;
};
