import { mean } from '../work/numbers.ts';
import type { Still } from './contact-sheets.ts';
import { isUsable } from './stills.ts';

export type Candidate = { id: number; max_moments: number };
export type Section = { id: string; label: string };
export type Quality = { shot: number; potential: number; section: string; recommend: boolean };
export type FootageReview = { groups: number[][]; quality: Quality[] };

/** A range of footage with its stills, in the order of the scan. */
export type Range = { candidate: Candidate; stills: Still[] };

/** Mean difference of the tiles below which two stills show the same picture. */
const SAME_PICTURE = 0.02;

/** Asked for every pair of ranges, so it makes no list on the way. */
const distance = (a: Still, b: Still): number =>
  a.tiles.reduce((sum, value, index) => sum + Math.abs(value - (b.tiles[index] ?? 0)), 0) /
  a.tiles.length;

const looksAlike = (a: Range, b: Range): boolean =>
  a.stills.some(isUsable) &&
  a.stills.every((still, index) => {
    const other = b.stills[index];
    return other !== undefined && distance(still, other) < SAME_PICTURE;
  });

/**
 * Two ranges next to each other where one has room for two moments are one long recording: a camera
 * that stands still for an hour films the same picture, not the same moment.
 */
const isOneRecording = (a: Range, b: Range): boolean =>
  Math.abs(a.candidate.id - b.candidate.id) === 1 &&
  Math.max(a.candidate.max_moments, b.candidate.max_moments) > 1;

const findGroups = (ranges: Range[]): number[][] => {
  const groups: Range[][] = [];
  for (const range of ranges) {
    const group = groups.find((known) => {
      const alike = known.filter((other) => looksAlike(range, other));
      return alike.length > 0 && !alike.some((other) => isOneRecording(range, other));
    });
    if (group) group.push(range);
    else groups.push([range]);
  }
  return groups
    .filter((group) => group.length > 1)
    .map((group) => group.map(({ candidate }) => candidate.id));
};

type Mood = { light: number; green: number; warmth: number };

/** What the parts of a wedding day usually look like: a first guess that people correct. */
const MOODS: Record<string, Mood> = {
  preparation: { light: 0.75, green: 0, warmth: 0.07 },
  outdoor: { light: 0.65, green: 0.07, warmth: 0.2 },
  couple: { light: 0.5, green: 0.05, warmth: 0.25 },
  ceremony: { light: 0.55, green: 0, warmth: 0.15 },
  reception: { light: 0.4, green: -0.02, warmth: 0.18 },
  party: { light: 0.25, green: -0.08, warmth: 0 },
};

const moodOf = (stills: Still[]): Mood => {
  const channel = (offset: number) =>
    mean(stills.map(({ tiles }) => mean(tiles.filter((_, index) => index % 3 === offset))));
  const [red, green, blue] = [channel(0), channel(1), channel(2)];
  return {
    light: mean(stills.map(({ light }) => light)),
    green: green - (red + blue) / 2,
    warmth: red - blue,
  };
};

const guessSection = (stills: Still[], sections: Section[]): string => {
  const mood = moodOf(stills);
  const known = sections.filter(({ id }) => Object.hasOwn(MOODS, id.toLowerCase()));
  const farness = ({ id }: Section) => {
    const usual = MOODS[id.toLowerCase()] ?? mood;
    // Colour casts are small numbers that say as much as large changes of light.
    return Math.hypot(
      usual.light - mood.light,
      3 * (usual.green - mood.green),
      2 * (usual.warmth - mood.warmth),
    );
  };
  const [nearest] = (known.length > 0 ? known : sections).toSorted(
    (a, b) => farness(a) - farness(b),
  );
  return nearest?.id ?? '';
};

export const reviewFootage = (ranges: Range[], sections: Section[]): FootageReview => {
  const sharpnessOf = ({ stills }: Range) => mean(stills.map(({ sharpness }) => sharpness));
  const usual = mean(ranges.map(sharpnessOf));
  return {
    groups: findGroups(ranges),
    quality: ranges.map((range) => {
      const { id, max_moments } = range.candidate;
      const usable = range.stills.filter(isUsable).length;
      // One good still in three is a moment; a range is only as full as it stays good.
      const potential = usable >= 2 ? max_moments : Math.min(usable, max_moments);
      const section = guessSection(range.stills, sections);
      return {
        shot: id,
        potential,
        section,
        recommend: potential > 0 && sharpnessOf(range) >= usual,
      };
    }),
  };
};
