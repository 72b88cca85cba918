import { breathe } from '../ground/breathe.ts';
import type { Slot } from '../songs/cut-map.ts';
import { type Rating, rate, type Watched } from './watching.ts';

export type Source = {
  file: string;
  section: string;
  watched: Watched;
  /** Shot fast enough to be shown at half speed. */
  slows: boolean;
  /** Names the group of sources that show the same thing; empty when there is none. */
  alike: string;
};

export type Moment = Rating & { source: Source; start: number; end: number };

/** Shorter stretches show nothing; shorter cuts take the middle of such a moment. */
export const MOMENT_SECONDS = 2;
const LONG_SOURCE = 30;
export const VERY_LONG_SOURCE = 600;
/** How much better a moment must be to be worth seeing the same source, or its like, again. */
const REPETITION = 0.4;

const stepIn = (duration: number): number => {
  if (duration < LONG_SOURCE) return 0.5;
  return duration < VERY_LONG_SOURCE ? 5 : 10;
};

const overlap = (a: Moment, start: number, end: number): boolean => a.start < end && start < a.end;

/** The best stretch of a source for a cut of this length, clear of what is already used of it. */
const bestStretch = (source: Source, length: number, used: Moment[]): Moment | undefined => {
  const { duration } = source.watched;
  const needed = Math.max(MOMENT_SECONDS, source.slows ? length / 2 : length);
  let best: Moment | undefined;
  for (let start = 0; start + needed <= duration; start += stepIn(duration)) {
    const end = start + needed;
    if (used.some((moment) => overlap(moment, start, end))) continue;
    const rating = rate(source.watched, start, end);
    if (!best || rating.score > best.score) best = { ...rating, source, start, end };
  }
  return best;
};

const choose = (sources: Source[], length: number, taken: Moment[]): Moment | undefined => {
  let best: Moment | undefined;
  let bestWorth = Number.NEGATIVE_INFINITY;
  for (const source of sources) {
    const used = taken.filter((moment) => moment.source === source);
    const moment = bestStretch(source, length, used);
    if (!moment) continue;
    const seen = taken.filter(
      (other) => other.source === source || (source.alike && other.source.alike === source.alike),
    ).length;
    const worth = moment.score - REPETITION * seen;
    if (worth > bestWorth) [best, bestWorth] = [moment, worth];
  }
  return best;
};

/**
 * One moment for each slot of a section, in the order of the slots; undefined when no source is long
 * enough. The longest cuts choose first.
 */
export const fillSlots = async (
  slots: Slot[],
  sources: Source[],
  taken: Moment[],
): Promise<Moment[] | undefined> => {
  const kinds = [...new Set(slots.map(({ kind }) => kind))].map((kind) => {
    const same = slots.filter((slot) => slot.kind === kind);
    // Beats are not spaced to the millisecond: each moment is long enough for any cut of its kind.
    return { same, length: Math.max(...same.map(({ start, end }) => end - start)) };
  });
  const chosen = new Map<Slot, Moment>();
  for (const { same, length } of kinds.sort((a, b) => b.length - a.length)) {
    const moments: Moment[] = [];
    for (const _ of same) {
      // Footage seen twice is better than a film with a hole.
      const moment = choose(sources, length, taken) ?? choose(sources, length, []);
      if (!moment) return undefined;
      taken.push(moment);
      moments.push(moment);
      await breathe();
    }
    // The section tells its part of the day in the order it happened.
    moments.sort(
      (a, b) => sources.indexOf(a.source) - sources.indexOf(b.source) || a.start - b.start,
    );
    for (const [index, slot] of same.entries()) chosen.set(slot, moments[index] as Moment);
  }
  return slots.map((slot) => chosen.get(slot) as Moment);
};

/** The next best moments, for whoever wants another shot. */
export const findSpares = async (
  sources: Source[],
  length: number,
  most: number,
  taken: Moment[],
): Promise<Moment[]> => {
  const spares: Moment[] = [];
  while (spares.length < most) {
    const moment = choose(sources, length, taken);
    if (!moment) break;
    taken.push(moment);
    spares.push(moment);
    await breathe();
  }
  return spares.sort((a, b) => b.score - a.score);
};
