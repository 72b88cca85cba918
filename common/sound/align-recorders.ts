import { ENVELOPE_RATE } from './envelope.ts';
import { type PlacedProfile, robustSyncProfile } from './sync-profile.ts';
import type { SyncReference } from './sync-reference.ts';

/** A recorder's file that a clip was placed against. */
export interface RecorderMatch extends PlacedProfile {
  /** Its place in the list that was given. */
  recorderIndex: number;
  /** Seconds of the recorder under the clip. */
  overlap: number;
  /** Seconds of the clip that the recorder covers. */
  start: number;
  end: number;
}

export interface AlignedRecorders extends RecorderMatch {
  /** Those whose sound is used, best first. */
  coverage: RecorderMatch[];
}

const SHORT_CLIP = 8;

/** A clip that is too short for several windows must convince by its one. */
const convinces = (
  { candidates, score }: PlacedProfile,
  { seconds, overlap }: { seconds: number; overlap: number },
): boolean => {
  const placed = candidates.filter(({ kind }) => kind !== 'global');
  if (new Set(placed.map(({ source_start }) => source_start)).size >= 2) return true;
  return seconds <= SHORT_CLIP && score >= 0.3 && overlap >= 0.8 * seconds;
};

/** A recorder that split its recording may cover little of a long clip with one of its files. */
const leastOverlap = (shorter: number): number =>
  Math.max(Math.min(5, shorter), Math.min(15, 0.25 * shorter));

const matchOf = (
  envelope: Float64Array,
  reference: SyncReference,
  recorderIndex: number,
): RecorderMatch[] => {
  const profile = robustSyncProfile(envelope, reference);
  if (!profile.trusted || profile.ambiguous) return [];
  const { offset, drift } = profile;
  const seconds = envelope.length / ENVELOPE_RATE;
  const recorded = reference.values.length / ENVELOPE_RATE;
  const rate = 1 + drift;
  const overlap = Math.min(recorded, offset + seconds * rate) - Math.max(0, offset);
  if (overlap < leastOverlap(Math.min(seconds, recorded))) return [];
  if (!convinces(profile, { seconds, overlap })) return [];
  const start = Math.max(0, -offset / rate);
  const end = Math.min(seconds, (recorded - offset) / rate);
  return [{ ...profile, recorderIndex, overlap, start, end }];
};

const shared = (a: RecorderMatch, b: RecorderMatch): number =>
  Math.min(a.end, b.end) - Math.max(a.start, b.start);

const SAME_STRETCH = 2.5;
const SAME_SCORE = 0.05;
/** Files that follow each other may seem to share so much, as each is placed by its own sound. */
const TOUCHING = 0.25;

/** Finds the recorder's files that ran while a clip was filmed; throws when none surely did. */
export const alignRecorders = (
  envelope: Float64Array,
  references: SyncReference[],
): AlignedRecorders => {
  const matches = references
    .flatMap((reference, index) => matchOf(envelope, reference, index))
    .sort((a, b) => b.matches - a.matches || b.score - a.score || b.overlap - a.overlap);
  const [best, ...others] = matches;
  if (!best) throw new Error('Audio sync could not be confirmed.');
  const isRival = (other: RecorderMatch) =>
    shared(best, other) > SAME_STRETCH &&
    other.matches === best.matches &&
    Math.abs(other.score - best.score) < SAME_SCORE;
  if (others.some(isRival)) throw new Error('Audio sync is ambiguous between recordings.');
  const coverage = [best];
  for (const match of others)
    if (coverage.every((taken) => shared(taken, match) <= TOUCHING)) coverage.push(match);
  return { ...best, coverage };
};
