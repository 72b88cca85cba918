import { breathe } from '../ground/breathe.ts';
import type { Shot } from './casting.ts';
import { areAlike, footageFor, type Moment, type Source } from './moments.ts';

/** How loud the music is during a slot, from 0 for the calmest part of the song to 1. */
export type Strength = (start: number, end: number) => number;

// What an order costs. A section tells its part of the day roughly as it happened; nothing is worse
// than two pieces of one clip next to each other.
const SAME_CLIP = 5;
const SAME_THING = 2;
const OUT_OF_ORDER = 3;
const AGAINST_MUSIC = 1;
const SAME_LOOK = 0.3;
const MOST_ROUNDS = 10;

/** How much a cut between two shots that look the same is felt as a jump. */
const likeness = (a: Moment, b: Moment): number => {
  const look =
    SAME_LOOK * (2 - Math.abs(a.distance - b.distance) - Math.abs(a.movement - b.movement));
  if (a.source === b.source) return look + SAME_CLIP;
  return areAlike(a.source, b.source) ? look + SAME_THING : look;
};

/** Seconds of its source from the start of a moment that no other shot shows. */
const roomOf = (moment: Moment, moments: Moment[]): number => {
  const later = moments
    .filter(({ source, start }) => source === moment.source && start > moment.start)
    .map(({ start }) => start);
  return Math.min(moment.source.watched.duration, ...later) - moment.start;
};

/**
 * Gives the moments of a section to its slots so that neighbours differ, strong movement meets strong
 * music and the day keeps its order: that of the sources.
 */
export const arrange = async (
  shots: Shot[],
  sources: Source[],
  strength: Strength,
): Promise<Shot[]> => {
  const slots = shots.map(({ slot }) => slot);
  const moments = shots
    .map(({ moment }) => moment)
    .sort((a, b) => sources.indexOf(a.source) - sources.indexOf(b.source) || a.start - b.start);
  const strengths = slots.map(({ start, end }) => strength(start, end));
  const rooms = new Map(moments.map((moment) => [moment, roomOf(moment, moments)]));
  const places = new Map(moments.map((moment, place) => [moment, place]));
  const order = shots.map(({ moment }) => moment);

  const needed = (moment: Moment, place: number) => {
    const slot = slots[place];
    return slot ? footageFor(moment.source, slot.end - slot.start) : 0;
  };
  const fits = (moment: Moment, place: number) =>
    needed(moment, place) <= (rooms.get(moment) ?? 0) + 0.001;
  const costAt = (place: number): number => {
    const moment = order[place];
    const before = order[place - 1];
    if (!moment) return 0;
    const shift = ((places.get(moment) ?? 0) - place) / order.length;
    return (
      OUT_OF_ORDER * shift ** 2 +
      AGAINST_MUSIC * (moment.movement - (strengths[place] ?? 0)) ** 2 +
      (before ? likeness(before, moment) : 0)
    );
  };
  const costAround = (a: number, b: number) =>
    [...new Set([a, a + 1, b, b + 1])].reduce((sum, place) => sum + costAt(place), 0);
  const swap = (a: number, b: number) => {
    [order[a], order[b]] = [order[b] as Moment, order[a] as Moment];
  };

  let isBetter = true;
  for (let round = 0; isBetter && round < MOST_ROUNDS; round++) {
    isBetter = false;
    for (let a = 0; a < order.length; a++) {
      for (let b = a + 1; b < order.length; b++) {
        if (!fits(order[b] as Moment, a) || !fits(order[a] as Moment, b)) continue;
        const before = costAround(a, b);
        swap(a, b);
        if (costAround(a, b) < before - 0.000_001) isBetter = true;
        else swap(a, b);
      }
      await breathe();
    }
  }
  return slots.map((slot, place) => {
    const moment = order[place] as Moment;
    return { slot, moment: { ...moment, end: moment.start + needed(moment, place) } };
  });
};
