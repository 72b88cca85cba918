import { areAlike, footageFor, type Moment, type Source } from '../footage/moments.ts';
import { compareSketches } from '../footage/watching.ts';
import type { Strength } from '../songs/strength.ts';
import { breathe } from '../work/breathe.ts';
import type { Shot } from './casting.ts';

// What an order costs. A section tells its part of the day roughly as it happened; nothing is worse
// than two pieces of one clip next to each other.
const SAME_CLIP = 5;
/** For a third piece of it, and again for a fourth: few other clips part a long one evenly. */
const SAME_CLIP_STILL = 2;
/** From a shot to those whose cost it changes. */
const REACH = [0, 1, 2, 3];
const SAME_THING = 2;
const OUT_OF_ORDER = 3;
const AGAINST_MUSIC = 1;
const SAME_PICTURE = 1.5;
const SAME_LOOK = 0.3;
const MOST_ROUNDS = 10;

/** How much a cut between two shots is felt as a jump. */
const jumpBetween = (a: Moment, b: Moment): number => {
  const size = 1 - Math.abs(a.distance - b.distance);
  const movement = 1 - Math.abs(a.movement - b.movement);
  const picture = Math.max(0, compareSketches(a.sketch, b.sketch));
  const look = SAME_LOOK * (size + movement) + SAME_PICTURE * picture ** 2;
  if (a.source === b.source) return look + SAME_CLIP;
  return areAlike(a.source, b.source) ? look + SAME_THING : look;
};

/** Where in its source a moment may lie without showing what another shot does. */
const roomOf = (moment: Moment, moments: Moment[]): { from: number; to: number } => {
  const { source, start } = moment;
  const others = moments.filter((other) => other.source === source && other !== moment);
  const later = others.filter((other) => other.start > start).map((other) => other.start);
  return {
    from: others.length > 0 ? start : 0,
    to: Math.min(source.watched.duration, ...later),
  };
};

/**
 * Gives the moments of a section to its slots so that neighbours differ, strong movement meets strong
 * music and the day keeps its order: that of the sources.
 */
export const arrange = async (
  cast: Shot[],
  sources: Source[],
  strength: Strength,
): Promise<Shot[]> => {
  // Marked moments were cast first, wherever they are seen: neighbours are those of the film.
  const shots = cast.toSorted((one, other) => one.slot.start - other.slot.start);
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
  const fits = (moment: Moment, place: number) => {
    const { from, to } = rooms.get(moment) ?? { from: 0, to: 0 };
    return needed(moment, place) <= to - from + 0.001;
  };
  const costAt = (place: number): number => {
    const moment = order[place];
    const before = order[place - 1];
    if (!moment) return 0;
    let pieces = 0;
    while (pieces < 3 && order[place - 1 - pieces]?.source === moment.source) pieces++;
    const shift = ((places.get(moment) ?? 0) - place) / order.length;
    return (
      OUT_OF_ORDER * shift ** 2 +
      AGAINST_MUSIC * (moment.movement - (strengths[place] ?? 0)) ** 2 +
      (before ? jumpBetween(before, moment) : 0) +
      SAME_CLIP_STILL * Math.max(0, pieces - 1)
    );
  };
  const costAround = (a: number, b: number) =>
    [...new Set([a, b].flatMap((at) => REACH.map((step) => at + step)))].reduce(
      (sum, place) => sum + costAt(place),
      0,
    );
  const swap = (a: number, b: number) => {
    [order[a], order[b]] = [order[b] as Moment, order[a] as Moment];
  };

  /** A jump back in one clip looks like a mistake: among the places that it has, it runs forwards. */
  const tellForwards = () => {
    for (let a = 0; a < order.length; a++)
      for (let b = a + 1; b < order.length; b++) {
        const [first, later] = [order[a] as Moment, order[b] as Moment];
        const isBackwards = first.source === later.source && first.start > later.start;
        if (isBackwards && fits(later, a) && fits(first, b)) swap(a, b);
      }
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
  tellForwards();
  return slots.map((slot, place) => {
    const moment = order[place] as Moment;
    const length = needed(moment, place);
    const latest = (rooms.get(moment)?.to ?? 0) - length;
    // A longer slot than it was chosen for may not fit behind its start.
    const start = fits(moment, place) ? Math.min(moment.start, latest) : moment.start;
    return { slot, moment: { ...moment, start, end: start + length } };
  });
};
