import { type Consensus, chooseConsistent, median, type SyncCandidate } from './consensus.ts';
import { alignmentScore, correlate, FEWEST_VALUES, type Place } from './correlation.ts';
import { driftLine, type OffsetPoint, spanOf } from './drift-line.ts';
import { ENVELOPE_RATE } from './envelope.ts';
import { normalize } from './normalize.ts';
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
const windowsOf = (from: number, to: number): Windows => {
  const covered = to - from;
  const seconds = Math.min(45, Math.max(8, covered / ENVELOPE_RATE / 3));
  const length = Math.min(covered, Math.max(400, Math.round(ENVELOPE_RATE * seconds)));
  const spare = covered - length;
  const starts = [...new Set([0, Math.floor(spare / 2), spare])].map((start) => from + start);
  return { length, starts, areSeparate: spare >= 2 * length - 1 };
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

const SAME_PLACE = 0.1;
/** More than the clocks of cameras and recorders differ. */
const USUAL_DRIFT = 0.0003;
const MOST_DRIFT = 0.001;
const LEAST_DRIFT = 0.00002;
const LEAST_SPAN = 20;

/** How the offset moves along the recording; null when the windows tell nothing of it. */
const fitDrift = (points: OffsetPoint[]): { offset: number; drift: number } | null => {
  if (points.length < 2 || spanOf(points) < LEAST_SPAN) return null;
  const { drift: slope } = driftLine(points);
  if (Math.abs(slope) > MOST_DRIFT) return null;
  const drift = Math.abs(slope) > LEAST_DRIFT ? slope : 0;
  return { drift, offset: median(points.map(({ start, offset }) => offset - drift * start)) };
};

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
  const windows = windowsOf(Math.max(0, -lag), Math.min(probe.length, values.length - lag));

  const candidates: SyncCandidate[] = [
    { kind: 'global', offset: globalOffset, score: alignmentScore(probe, values, globalOffset) },
  ];
  /** Windows that find the place of the whole by themselves. */
  const confirming: OffsetPoint[] = [];
  for (const from of windows.starts) {
    const window = probe.subarray(from, from + windows.length);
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
    if (Math.abs(offset - globalOffset) <= SAME_PLACE + USUAL_DRIFT * seconds)
      confirming.push({ start, offset });
  }

  const isSingle = windows.starts.length < 2;
  const consensus = chooseConsistent(candidates, isSingle ? 1 : 2);
  const { trusted, offset, score } = consensus;
  const isDoubtful = isSingle
    ? score < LOWEST_SINGLE_SCORE
    : windows.areSeparate && confirming.length < 2;
  if (!trusted || offset === null || isDoubtful)
    return { ...consensus, trusted: false, offset: null, drift: 0, reason: REASON };
  return {
    ...consensus,
    ...(fitDrift(confirming) ?? { offset, drift: 0 }),
    trusted: true,
    globalOffset,
    ambiguous: !windows.areSeparate && distinctness(place, seconds) < STANDS_OUT,
    reason: '',
  };
};
