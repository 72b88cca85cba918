import { mean } from '../work/numbers.ts';
import type { Still } from './contact-sheets.ts';
import type { Glimpse, Mood } from './parts-of-day.ts';
import { isUsable } from './stills.ts';

/** The client may know more: `source` tells the ranges of one file from those of the next. */
export type Candidate = {
  id: number;
  max_moments: number;
  source?: number;
  /** Seconds of the day. */
  filmed?: number;
};
export type Quality = { shot: number; potential: number; section: string; recommend: boolean };
export type FootageReview = { groups: number[][]; quality: Quality[] };
/** Which sections the ranges belong to shows only among all of the day. */
export type SeenFootage = {
  groups: number[][];
  quality: Omit<Quality, 'section'>[];
  glimpses: Glimpse[];
};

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

/** Mean difference of the tiles between two stills that one recording may have ten seconds apart. */
const SAME_RECORDING = 0.05;

const goesOn = (range: Range, before: Range | undefined): boolean => {
  const { source } = range.candidate;
  if (source !== undefined) return source === before?.candidate.source;
  const [first, last] = [range.stills[0], before?.stills.at(-1)];
  return first !== undefined && last !== undefined && distance(first, last) < SAME_RECORDING;
};

export const reviewFootage = (ranges: Range[]): SeenFootage => {
  const sharpnessOf = ({ stills }: Range) => mean(stills.map(({ sharpness }) => sharpness));
  const usual = mean(ranges.map(sharpnessOf));
  return {
    groups: findGroups(ranges),
    quality: ranges.map((range) => {
      const { id, max_moments } = range.candidate;
      const usable = range.stills.filter(isUsable).length;
      // One good still in three is a moment; a range is only as full as it stays good.
      const potential = usable >= 2 ? max_moments : Math.min(usable, max_moments);
      return {
        shot: id,
        potential,
        recommend: potential > 0 && sharpnessOf(range) >= usual,
      };
    }),
    glimpses: ranges.map((range, at) => ({
      id: range.candidate.id,
      mood: moodOf(range.stills),
      goesOn: goesOn(range, ranges[at - 1]),
      filmed: range.candidate.filmed,
    })),
  };
};
