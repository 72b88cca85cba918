import { ENVELOPE_RATE } from './envelope.ts';
import { runningSums } from './normalize.ts';
import type { SyncReference } from './sync-reference.ts';

/** Values of a quarter of a second. */
const MOMENT = ENVELOPE_RATE / 4;
/** Of what is usual around it; below nothing is heard in a moment. */
const LEAST_POWER = 0.03;
/** Seconds. Any beginning or end of a sound is like any other, and heard for two. */
const LEAST_HEARD = 3;
/** Of a clip that is hardly longer. */
const LEAST_SHARE = 0.8;

/**
 * Whether both recordings are heard while they run together, so that more than one event tells their place:
 * else a hum would be found where a recorder falls silent.
 */
export const areHeardTogether = (
  probe: Float64Array,
  { values, sums }: SyncReference,
  offset: number,
): boolean => {
  const squares = runningSums(probe.map((value) => value ** 2));
  const lag = Math.round(offset * ENVELOPE_RATE);
  const isHeard = (powers: Float64Array, at: number) =>
    (powers[at + MOMENT] as number) - (powers[at] as number) > LEAST_POWER * MOMENT;
  const [from, to] = [Math.max(0, -lag), Math.min(probe.length, values.length - lag)];
  let heard = 0;
  for (let at = from; at + MOMENT <= to; at += MOMENT)
    if (isHeard(squares, at) && isHeard(sums.squares, at + lag)) heard += MOMENT;
  return heard >= Math.min(LEAST_HEARD * ENVELOPE_RATE, LEAST_SHARE * (to - from));
};
