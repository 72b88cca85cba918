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

const quickChanges = (envelope: Float64Array): Float64Array => {
  const sums = runningSums(envelope);
  return envelope.map((value, at) => {
    const from = Math.max(0, at - SLOW);
    const to = Math.min(envelope.length, at + SLOW + 1);
    return value - ((sums[to] as number) - (sums[from] as number)) / (to - from);
  });
};

/** A loud speech would drown all that is heard in the quiet beside it. */
const LEVEL = 10 * ENVELOPE_RATE;
/** Below this part of the usual power there is nothing to hear. */
const SILENCE = 0.01;

const levelled = (values: Float64Array): Float64Array => {
  const sums = runningSums(values.map((value) => value ** 2));
  const length = values.length;
  const floor = (SILENCE * (sums[length] as number)) / length + 1e-9;
  return values.map((value, at) => {
    const from = Math.max(0, at - LEVEL);
    const to = Math.min(length, at + LEVEL + 1);
    const power = ((sums[to] as number) - (sums[from] as number)) / (to - from);
    return value / Math.sqrt(power + floor);
  });
};

/** Takes the recorder's distance and gain out of an envelope. */
export const normalize = (envelope: Float64Array): Float64Array => {
  const values = levelled(quickChanges(envelope));
  let sum = 0;
  let squares = 0;
  for (const value of values) {
    sum += value;
    squares += value * value;
  }
  const mean = sum / values.length;
  const deviation = Math.sqrt(Math.max(0, squares / values.length - mean ** 2)) + 1e-9;
  return values.map((value) => (value - mean) / deviation);
};
