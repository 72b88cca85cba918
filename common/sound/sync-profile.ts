import { type Consensus, chooseConsistent, type SyncCandidate } from './consensus.ts';
import { alignmentScore, correlate, FEWEST_VALUES, type Place } from './correlation.ts';
import { ENVELOPE_RATE } from './envelope.ts';
import { fitClock, offsetTolerance } from './fit-clock.ts';
import { areHeardTogether } from './heard-together.ts';
import { normalize, risesOf, runningSums } from './normalize.ts';
import type { SyncReference } from './sync-reference.ts';

/** Where a recording lies on a reference's clock. */
export interface PlacedProfile extends Consensus {
  trusted: true;
  /** Seconds of the reference at which the recording begins; negative when it begins before. */
  offset: number;
  /** Seconds that the reference gains in each of the recording. */
  drift: number;
  /** The place of the recording as a whole. */
  globalOffset: number;
  /** Other places are nearly as good. */
  ambiguous: boolean;
  reason: '';
}

export type SyncProfile =
  | PlacedProfile
  | (Consensus & { trusted: false; offset: null; drift: 0; reason: string })
  | { trusted: false; reason: 'audio too short' };

const LOWEST_SINGLE_SCORE = 0.18;

interface Windows {
  /** Values of each. */
  length: number;
  starts: number[];
  /** None shares sound with another: what two of them tell is told twice. */
  areSeparate: boolean;
}

/** Both ends and the middle of what the reference covers. */
const windowsOf = ({ from, to }: { from: number; to: number }): Windows => {
  const covered = to - from;
  const seconds = Math.min(45, Math.max(8, covered / ENVELOPE_RATE / 3));
  const length = Math.min(covered, Math.max(400, Math.round(ENVELOPE_RATE * seconds)));
  const spare = covered - length;
  const starts = [...new Set([0, Math.floor(spare / 2), spare])].map((start) => from + start);
  return { length, starts, areSeparate: spare >= 2 * length - 1 };
};

/** Steps in which they are looked for: a second. */
const STEP = ENVELOPE_RATE;

/** The same windows, each where most is heard in its third: a prayer in silence tells no place. */
const livelyWindows = (
  envelope: Float64Array,
  { length, areSeparate }: Windows,
  { from, to }: { from: number; to: number },
): Windows => {
  const heard = runningSums(risesOf(envelope));
  const third = Math.floor((to - from) / 3);
  const starts = [0, 1, 2].map((part) => {
    const first = from + part * third;
    let best = first;
    const soundFrom = (start: number) =>
      (heard[start + length] as number) - (heard[start] as number);
    for (let start = first; start + length <= first + third; start += STEP)
      if (soundFrom(start) > soundFrom(best)) best = start;
    return best;
  });
  return { length, starts, areSeparate };
};

/**
 * How far the best place stands out from the best elsewhere: next to nothing where both are alike by
 * chance only.
 */
const distinctness = ({ likeness, rival }: Place, seconds: number): number =>
  (Math.atanh(Math.min(likeness, 0.9999)) - Math.atanh(Math.min(rival, 0.9999))) *
  Math.sqrt(seconds);

/** None of 650 clips reached it in recordings of other hours. */
const STANDS_OUT = 0.6;

/** A place elsewhere that is so much like the best one is as good: music may repeat itself. */
const AS_GOOD = 0.97;

const REASON = 'Independent audio windows did not agree.';

/** Places a recording, of which the raw envelope is given, against a reference. */
export const robustSyncProfile = (
  envelope: Float64Array,
  reference: SyncReference,
): SyncProfile => {
  const { values } = reference;
  if (Math.min(envelope.length, values.length) < FEWEST_VALUES)
    return { trusted: false, reason: 'audio too short' };
  const probe = normalize(envelope);
  const seconds = probe.length / ENVELOPE_RATE;
  const place = correlate(probe, reference);
  const globalOffset = place.offset;
  const lag = Math.round(globalOffset * ENVELOPE_RATE);
  const covered = { from: Math.max(0, -lag), to: Math.min(probe.length, values.length - lag) };
  const windows = windowsOf(covered);
  const standsOut = distinctness(place, seconds) >= STANDS_OUT;

  const ask = ({ starts, length, areSeparate }: Windows): Consensus => {
    const candidates: SyncCandidate[] = [
      { kind: 'global', offset: globalOffset, score: alignmentScore(probe, values, globalOffset) },
    ];
    let confirming = 0;
    for (const from of starts) {
      const window = probe.subarray(from, from + length);
      const start = from / ENVELOPE_RATE;
      const local = correlate(window, reference).offset;
      const offset = local - start;
      const scoreAt = (at: number) => alignmentScore(window, values, at);
      candidates.push(
        {
          ...{ kind: 'global_support', source_start: start, offset: globalOffset },
          score: scoreAt(globalOffset + start),
        },
        { kind: 'window', source_start: start, offset, score: scoreAt(local) },
      );
      // The window found the place of the whole by itself.
      if (Math.abs(offset - globalOffset) <= offsetTolerance(seconds)) confirming++;
    }
    // Songs of one tempo share their beats, on which two windows may agree by chance.
    const isConfirmed = confirming >= (standsOut ? 2 : 3);
    const isSingle = starts.length < 2;
    const consensus = chooseConsistent(candidates, isSingle ? 1 : 2);
    const isDoubtful = isSingle
      ? consensus.score < LOWEST_SINGLE_SCORE
      : areSeparate && !isConfirmed;
    return { ...consensus, trusted: consensus.trusted && !isDoubtful };
  };

  let consensus = ask(windows);
  if (!consensus.trusted && windows.areSeparate)
    consensus = ask(livelyWindows(envelope, windows, covered));
  const { trusted, offset } = consensus;
  if (!trusted || offset === null || !areHeardTogether(probe, reference, offset))
    return { ...consensus, trusted: false, offset: null, drift: 0, reason: REASON };
  return {
    ...consensus,
    ...(fitClock(probe, reference, { ...covered, offset: globalOffset }) ?? { offset, drift: 0 }),
    trusted: true,
    globalOffset,
    ambiguous: (!windows.areSeparate && !standsOut) || place.rival > AS_GOOD * place.likeness,
    reason: '',
  };
};
