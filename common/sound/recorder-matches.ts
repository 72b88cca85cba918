import { driftLine, type OffsetPoint, spanOf } from './drift-line.ts';
import { ENVELOPE_RATE } from './envelope.ts';
import { type PlacedProfile, robustSyncProfile } from './sync-profile.ts';
import type { SyncReference } from './sync-reference.ts';

/** A stretch of a camera's sound that a recorder surely covers; seconds of the camera. */
export interface ConfirmedMatch {
  start: number;
  end: number;
  /** Seconds of the recorder where the camera's sound begins. */
  offset: number;
  /** Seconds that the recorder gains in each of the camera. */
  drift: number;
  /** Of the window that convinced least. */
  score: number;
}

export interface ChosenMatch extends ConfirmedMatch {
  /** The recorder's place in the list that was given. */
  index: number;
}

type Confirmation = OffsetPoint & { score: number };

const placeOf = (envelope: Float64Array, reference: SyncReference): PlacedProfile | null => {
  const profile = robustSyncProfile(envelope, reference);
  return profile.trusted && !profile.ambiguous ? profile : null;
};

const WIDEST_AREA = 15;
const NARROWEST_AREA = 2;

/** Looks for the beginning, the middle and the end of what the recorder covers, each by itself. */
const searchAreas = (
  envelope: Float64Array,
  reference: SyncReference,
  covered: { start: number; end: number },
): Confirmation[] => {
  const width = Math.min(WIDEST_AREA, (covered.end - covered.start) / 3);
  if (width < NARROWEST_AREA) return [];
  const starts = [covered.start, (covered.start + covered.end - width) / 2, covered.end - width];
  return starts.flatMap((start) => {
    const [from, to] = [start, start + width].map((time) => Math.round(time * ENVELOPE_RATE));
    const found = placeOf(envelope.subarray(from, to), reference);
    return found && found.score >= 0.25
      ? [{ start, offset: found.offset - start, score: found.score }]
      : [];
  });
};

const FEWEST_POINTS = 3;
const OFF_THE_LINE = 0.06;
const MOST_DRIFT = 0.001;

/** The recorder under a camera's sound, only if several places of it tell the same clock. */
export const confirmedMatch = (
  envelope: Float64Array,
  reference: SyncReference,
): ConfirmedMatch | null => {
  const profile = placeOf(envelope, reference);
  if (!profile) return null;
  const duration = envelope.length / ENVELOPE_RATE;
  const recorded = reference.values.length / ENVELOPE_RATE;
  let points: Confirmation[] = profile.candidates.flatMap(({ kind, source_start, ...found }) =>
    kind === 'window' && found.score >= 0.18 ? [{ ...found, start: source_start ?? 0 }] : [],
  );
  if (points.length < FEWEST_POINTS || duration < 16)
    points = searchAreas(envelope, reference, {
      start: Math.max(0, -profile.offset),
      end: Math.min(duration, recorded - profile.offset),
    });
  const positions = new Set(points.map(({ start }) => start)).size;
  if (positions < FEWEST_POINTS || spanOf(points) < Math.min(0.3 * duration, 10)) return null;

  const line = driftLine(points);
  const isOff = (point: Confirmation) =>
    Math.abs(line.offset + line.drift * point.start - point.offset) > OFF_THE_LINE;
  if (!(Math.abs(line.drift) <= MOST_DRIFT) || points.some(isOff)) return null;
  const { offset, drift } = profile;
  const start = Math.max(0, -offset / (1 + drift));
  const end = Math.min(duration, (recorded - offset) / (1 + drift));
  if (end - start < Math.min(0.8 * duration, 15)) return null;
  return { offset, drift, start, end, score: Math.min(...points.map(({ score }) => score)) };
};

const PIECE = 30 * ENVELOPE_RATE;

/** A long camera file may hold several takes of a recorder, and stretches that none covers. */
const piecesOf = (envelope: Float64Array): { from: number; to: number }[] => {
  const count = envelope.length > 2 * PIECE ? Math.floor(envelope.length / PIECE) : 1;
  const edge = (index: number) => Math.round((index * envelope.length) / count);
  return Array.from({ length: count }, (_, index) => ({ from: edge(index), to: edge(index + 1) }));
};

const matchesOf = (
  envelope: Float64Array,
  reference: SyncReference,
  index: number,
): ChosenMatch[] =>
  piecesOf(envelope).flatMap(({ from, to }) => {
    const match = confirmedMatch(envelope.subarray(from, to), reference);
    if (!match) return [];
    const { offset, drift, start, end, score } = match;
    const at = from / ENVELOPE_RATE;
    return [
      { index, score, drift, offset: offset - at * (1 + drift), start: start + at, end: end + at },
    ];
  });

const shared = (a: ConfirmedMatch, b: ConfirmedMatch): number =>
  Math.min(a.end, b.end) - Math.max(a.start, b.start);

const recorderTime = ({ offset, drift }: ConfirmedMatch, time: number): number =>
  offset + time * (1 + drift);

/**
 * One take of a recorder, found piece by piece, is played as one: each joint would be a small jump
 * in time.
 */
const joinTakes = (matches: ChosenMatch[]): ChosenMatch[] => {
  const joined: ChosenMatch[] = [];
  for (const match of matches) {
    const last = joined.at(-1);
    const isSameTake =
      last?.index === match.index &&
      match.start - last.end < 0.1 &&
      Math.abs(recorderTime(last, match.start) - recorderTime(match, match.start)) < OFF_THE_LINE;
    if (!last || !isSameTake) {
      joined.push({ ...match });
      continue;
    }
    const [from, to] = [recorderTime(last, last.start), recorderTime(match, match.end)];
    last.drift = (to - from) / (match.end - last.start) - 1;
    last.offset = from - last.start * (1 + last.drift);
    last.end = match.end;
    last.score = Math.min(last.score, match.score);
  }
  return joined;
};

/** Pieces behind each other share no more than rounding. */
const TOUCHING = 1e-6;

/**
 * Which recorder is heard when. Where two cannot be told apart the camera's own sound stays, rather
 * than a guess.
 */
export const chooseMatches = (
  envelope: Float64Array,
  references: SyncReference[],
): ChosenMatch[] => {
  const found = references
    .flatMap((reference, index) => matchesOf(envelope, reference, index))
    .sort((a, b) => b.score - a.score);
  const taken: ChosenMatch[] = [];
  for (const match of found) {
    const isRival = (other: ChosenMatch) =>
      other !== match && shared(match, other) > 0.1 && Math.abs(match.score - other.score) < 0.05;
    if (found.some(isRival) || taken.some((other) => shared(match, other) > TOUCHING)) continue;
    taken.push(match);
  }
  return joinTakes(taken.sort((a, b) => a.start - b.start));
};
