import { ENVELOPE_RATE } from './envelope.ts';
import type { Stretch } from './heard-first.ts';

/** Seconds. Nobody misses shorter ones, and a gate may close while nobody speaks. */
const SHORTEST = 3;

/** Where a recording of so many seconds holds nothing: a microphone that works hears at least its room. */
export const silencesIn = (envelope: Float64Array, duration: number): Stretch[] => {
  const silences: Stretch[] = [];
  let from = 0;
  for (let at = 0; at <= envelope.length; at++) {
    if (envelope[at] === 0) continue;
    if (at - from >= SHORTEST * ENVELOPE_RATE) {
      const end = at < envelope.length ? at / ENVELOPE_RATE : duration;
      silences.push({ start: from / ENVELOPE_RATE, end });
    }
    from = at + 1;
  }
  return silences;
};
