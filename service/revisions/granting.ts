import { normalizeSectionId } from '../../common/films/section-id.ts';
import { rounded } from '../work/numbers.ts';
import { type Cut, exchange, footageOf, type Round, sectionOf, setCut, sourceOf } from './round.ts';
import type { Wish } from './wishes.ts';

/** How many of the shots it is about a wish could change, and why not the others. */
export type Grant = { done: number; reason: string };

const shotsOf = (count: number): string => (count === 1 ? 'One shot' : `${count} shots`);

const cutAt = (round: Round, place: number): Cut => round.cuts[place] as Cut;

/** With a wish for a whole section or film, shots that speak are not meant. */
const withoutSpeech = (round: Round, places: number[]): number[] =>
  places.length > 1 ? places.filter((place) => !cutAt(round, place).liveAudio) : places;

const exchangeAll = (round: Round, places: number[]): Grant => {
  const free = places.filter((place) => !round.kept.has(place));
  if (free.length === 0) return { done: 0, reason: 'These shots are to stay as they are.' };
  const left = free.filter((place) => !exchange(round, place));
  if (left.length === 0) return { done: free.length, reason: '' };
  return {
    done: free.length - left.length,
    reason: `${shotsOf(left.length)} could not be exchanged: nothing else is left of that part of the day. Add footage there.`,
  };
};

const leaveOut = (round: Round, files: string[]): Grant => {
  const places = [...round.cuts.keys()].filter((at) => files.includes(cutAt(round, at).file));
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

const turn = (round: Round, places: number[], rotation: number): Grant => {
  for (const place of places) setCut(round, place, { rotation });
  return { done: places.length, reason: '' };
};

/** Places where one section borders on another, nearest to the border first. */
const borderOf = (
  round: Round,
  from: (section: string) => boolean,
  to: (section: string) => boolean,
) => {
  const sections = round.cuts.map((cut) => sectionOf(round, cut));
  return sections.flatMap((section, place) => {
    const neighbour = [sections[place - 1], sections[place + 1]].find(
      (other) => other !== undefined && to(other),
    );
    return from(section) && neighbour !== undefined ? [{ place, neighbour }] : [];
  });
};

const USUAL_SHARE = 1 / 3;

/** A section grows and shrinks at its borders, so that the day keeps its order. */
const moveBorder = (round: Round, wish: Extract<Wish, { kind: 'more' | 'less' }>): Grant => {
  const id = normalizeSectionId(wish.section);
  const countOf = (section: string) =>
    round.cuts.filter((cut) => sectionOf(round, cut) === section).length;
  if (countOf(id) === 0) return { done: 0, reason: `This round shows nothing of ${wish.label}.` };
  const wanted = wish.shots ?? Math.max(1, Math.round(countOf(id) * USUAL_SHARE));
  const isIt = (section: string) => section === id;
  const isOther = (section: string) => section !== id;
  const grows = wish.kind === 'more';

  let done = 0;
  const tried = new Set<number>();
  while (done < wanted) {
    const border = (grows ? borderOf(round, isOther, isIt) : borderOf(round, isIt, isOther))
      .filter(({ place }) => !tried.has(place) && !round.kept.has(place))
      .filter(({ place }) => !cutAt(round, place).liveAudio)
      // Every section keeps a shot.
      .filter(({ place }) => countOf(sectionOf(round, cutAt(round, place))) > 1)
      .sort(
        (a, b) =>
          countOf(sectionOf(round, cutAt(round, b.place))) -
          countOf(sectionOf(round, cutAt(round, a.place))),
      )[0];
    if (!border) break;
    tried.add(border.place);
    if (exchange(round, border.place, border.neighbour)) done += 1;
  }
  if (done === wanted) return { done, reason: '' };
  const reason = grows
    ? `There is no more unused footage of ${wish.label}, or no room beside it.`
    : `Nothing beside ${wish.label} can take its place.`;
  return { done, reason };
};

export const grant = (round: Round, wish: Wish): Grant => {
  switch (wish.kind) {
    case 'refused':
      return { done: 0, reason: wish.reason };
    case 'keep':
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
