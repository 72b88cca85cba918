/*
 * Carries out one wish on a round by changing its cuts in place, and tells how many shots it
 * reached and why others were not. The wish's kind picks the way: other footage for a shot, a shot
 * that runs on through the next cut, a turned picture, or a moved section border. The number of
 * cuts and their lengths are left alone here, so longer and shorter shots come from what
 * neighbouring cuts show. Places in the round's kept set are passed over by each of the ways
 * written here.
 */
import { rounded } from '../work/numbers.ts';
import {
  cutAt,
  exchange,
  footageOf,
  type Grant,
  type Round,
  sectionOf,
  setCut,
  sourceOf,
} from './round.ts';
import { moveBorder } from './section-border.ts';
import type { Wish } from './wishes.ts';

const shotsOf = (count: number): string => (count === 1 ? 'One shot' : `${count} shots`);

/** With a wish for a whole section or film, shots that speak are not meant. */
const withoutSpeech = (round: Round, places: number[]): number[] =>
  places.length > 1 ? places.filter((place) => !cutAt(round, place).liveAudio) : places;

const exchangeAll = (round: Round, places: number[]): Grant => {
  const free = places.filter((place) => !round.kept.has(place));
  if (free.length === 0) return { done: 0, reason: 'These shots are to stay as they are.' };
  // The filter does the work as well: each call tries to exchange its shot, and those that failed
  // remain.
  const left = free.filter((place) => !exchange(round, place));
  if (left.length === 0) return { done: free.length, reason: '' };
  return {
    done: free.length - left.length,
    reason: `${shotsOf(left.length)} could not be exchanged: nothing else is left of that part of the day. Add footage there.`,
  };
};

const leaveOut = (round: Round, files: string[]): Grant => {
  const places = [...round.cuts.keys()].filter((at) => files.includes(cutAt(round, at).file));
  // Speaking shots are exchanged too, unlike with a wish for another shot: the file is to go
  // altogether.
  if (places.length > 0) return exchangeAll(round, places);
  return {
    done: 0,
    reason: `${files.join(' and ')} ${files.length > 1 ? 'are' : 'is'} not in this round.`,
  };
};

/** Whether a shot goes on where the one before it ends, so that both are seen as one. */
const goesOn = (round: Round, place: number): boolean => {
  const [before, cut] = [round.cuts[place - 1], round.cuts[place]];
  return (
    before !== undefined &&
    cut?.file === before.file &&
    Math.abs(before.start + footageOf(before) - cut.start) < 0.02
  );
};

/** The music keeps its cuts: a shot becomes longer by going on through the next one. */
const goOn = (round: Round, place: number): boolean => {
  const [cut, next] = [cutAt(round, place), round.cuts[place + 1]];
  const source = sourceOf(round, cut);
  if (!next || !source || next.liveAudio || next.speed !== cut.speed) return false;
  if (round.kept.has(place + 1) || sectionOf(round, next) !== sectionOf(round, cut)) return false;
  // What the clip has left once both cuts are filled from it. In a clip of 10 seconds, cuts that
  // use 3 and 4 leave 3: a shot starting at 5 is moved back to 3, the next cut starts at 6 and
  // ends with the clip at 10.
  const room = source.watched.duration - footageOf(cut) - footageOf(next);
  if (room < 0) return false;
  const { file, rotation } = cut;
  // A shot near the end of its clip begins earlier.
  const start = room < cut.start ? rounded(Math.floor(room * 1000) / 1000) : cut.start;
  if (start !== cut.start) setCut(round, place, { start });
  setCut(round, place + 1, { file, rotation, start: rounded(start + footageOf(cut)) });
  return true;
};

const lengthen = (round: Round, places: number[]): Grant => {
  let done = 0;
  // The first place not yet taken by a lengthened shot. If 0 runs on through 1, place 1 is skipped
  // and 2 may be next; this counts on places in rising order.
  let next = 0;
  for (const place of places) {
    if (place < next || round.kept.has(place) || cutAt(round, place).liveAudio) continue;
    if (!goOn(round, place)) continue;
    done += 1;
    next = place + 2;
  }
  return {
    done,
    reason: done > 0 ? '' : 'No shot here can go on through the next cut: the clips end too soon.',
  };
};

const shorten = (round: Round, places: number[]): Grant => {
  // A shot may be the later half of a joined pair or the earlier one, so the place after it is
  // looked at too. Only later halves are kept and exchanged, which ends the joined shot at the
  // cut. Places 3 and 4 both name 4, hence the Set.
  const long = places
    .flatMap((place) => [place, place + 1])
    .filter((place) => goesOn(round, place));
  return long.length > 0
    ? exchangeAll(round, [...new Set(long)])
    : {
        done: 0,
        reason:
          'Each shot lasts for one cut of the music already. For shorter ones change the cuts in Sections.',
      };
};

const turn = (round: Round, places: number[], degrees: number | undefined): Grant => {
  let done = 0;
  for (const place of places) {
    // Degrees given in the wish go first, even 0; without them the shot's entry in upright
    // decides.
    const rotation = degrees ?? round.upright.get(place);
    if (rotation === undefined || round.kept.has(place)) continue;
    setCut(round, place, { rotation });
    done += 1;
  }
  const reason = 'Nobody is seen who would tell which way is up. Say: left, right or upside down.';
  return { done, reason: done < places.length ? reason : '' };
};

export const grant = (round: Round, wish: Wish): Grant => {
  switch (wish.kind) {
    case 'refused':
      return { done: 0, reason: wish.reason };
    case 'keep':
      // Nothing changes here; the places are only counted.
      return { done: wish.places.length, reason: '' };
    case 'without':
      return leaveOut(round, wish.files);
    case 'another':
      return exchangeAll(round, withoutSpeech(round, wish.places));
    case 'longer':
      return lengthen(round, wish.places);
    case 'shorter':
      return shorten(round, wish.places);
    case 'turn':
      return turn(round, wish.places, wish.degrees);
    case 'more':
    case 'less':
      return moveBorder(round, wish);
  }
};
