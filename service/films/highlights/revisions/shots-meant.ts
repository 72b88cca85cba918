/*
 * Turns the words of one name, such as "the last party shot", into places in the round's list of
 * cuts, counted from 0, or into a problem to show in their stead. shotsMeant looks at the letters
 * that the words carry in a fixed order: unknown clip or section, time, numbers, ordinals,
 * picture, and last a bare section or the film. The first kind it finds decides. A section narrows
 * what ordinals count among and what numbers may point at, but plays no part when a time is given.
 */
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import { type Round, sectionOf } from './round.ts';
import { sectionMeant } from './section-names.ts';
import type { Word } from './words.ts';

export type Meaning = {
  round: Round;
  /** Shots that the attached pictures show. */
  pictured: number[];
  /**
   * Kept apart from `pictured`, so that no picture at all and a picture which shows no shot of the
   * round get different answers.
   */
  hasPictures: boolean;
};

/** The shots that some words name, or why there are none. */
export type ShotsMeant =
  /** Named one by one, or as all of a section or of the film. */
  { places: number[]; isNamed: boolean } | { problem: string };

export const SAY_WHICH = 'Say which shot: by its number, its time in the film, or a picture of it.';

const ORDINALS = 'first second third fourth fifth sixth seventh eighth ninth tenth'.split(' ');
const NUMBERS = 'one two three four five six seven eight nine ten'.split(' ');

const RANGE = String.raw`\s*(?:to|through|until|till|-|–)\s*`;

/** "3", "3, 5 and 7", "3 to 6": places from 0. */
const numbersIn = (text: string): number[] =>
  [...text.matchAll(new RegExp(`(\\d+)(?:${RANGE}(\\d+))?`, 'gi'))].flatMap(([, from, to]) => {
    const first = Number(from) - 1;
    const last = to === undefined ? first : Number(to) - 1;
    // "3 to 6" gives first 2 and last 5, and so the places 2, 3, 4 and 5. The cap keeps a huge
    // number from building a huge array.
    const length = Math.min(1000, Math.max(0, last - first + 1));
    return Array.from({ length }, (_, n) => first + n);
  });

/** "0:12", "0:12 to 0:15", "at 12 seconds": a time of the film. */
const timeIn = (text: string): { from: number; to: number } => {
  // A single time is both start and end: "0:12" gives 12 and 12, "1:02,5" gives 62.5 for both.
  const [from = 0, to = from] = [...text.matchAll(/(?:(\d+):)?(\d+(?:[.,]\d+)?)/g)].map(
    ([, minutes = '0', seconds = '0']) => Number(minutes) * 60 + Number(seconds.replace(',', '.')),
  );
  return { from, to };
};

/** "third", "3rd", "last", "first two", "opening". */
const ordinalIn = (text: string, among: number[]): number[] => {
  const [word = '', number] = text.split(/\s+/);
  const isLast = /^(?:last|closing|final)$/.test(word);
  const count = number ? Number(number) || NUMBERS.indexOf(number) + 1 : 1;
  if (isLast) return among.slice(-count);
  if (number) return among.slice(0, count);
  const place = word === 'opening' ? 0 : Number.parseInt(word, 10) - 1 || ORDINALS.indexOf(word);
  return among[place] === undefined ? [] : [among[place]];
};

const clockOf = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`;

const shotsAt = (round: Round, text: string): ShotsMeant => {
  // Where each shot stops in the film, in seconds: three shots of 2 seconds give 2, 4, 6. A shot
  // starts where the one before it stops.
  const ends: number[] = [];
  for (const { dur } of round.before) ends.push((ends.at(-1) ?? 0) + dur);
  const length = ends.at(-1) ?? 0;
  const { from, to } = timeIn(text);
  if (from >= length) return { problem: `This round ends at ${clockOf(length)}.` };
  const places = [...ends.keys()].filter((place) => {
    const [start, end] = [ends[place - 1] ?? 0, ends[place] ?? 0];
    // The moment a shot ends belongs to the next one. With shots of 2 seconds, 0:02 is the second
    // shot alone, through `from === start`, and 0:04 to 0:08 is the third and fourth but not the
    // fifth, which starts at 0:08.
    return from < end && (to > start || from === start);
  });
  return { places, isNamed: true };
};

/** The places that one name stands for: "the last party shot", "shots 3 to 5", "0:12", "the ceremony". */
export const shotsMeant = (one: Word[], meaning: Meaning): ShotsMeant => {
  const { round, pictured, hasPictures } = meaning;
  const said = (letter: string) => one.filter((word) => word.letter === letter);
  const all = [...round.before.keys()];
  const [unknown] = said('z');
  if (unknown) return { problem: `${unknown.says} is not among the clips of this film.` };
  const [missing] = said('w');
  if (missing) return { problem: `This film has no section for the ${missing.says}.` };

  const [time] = said('t');
  if (time) return shotsAt(round, time.says);

  const [name] = said('s');
  const section = name && sectionMeant(name.says, round.sections);
  const inSection = section
    ? all.filter((place) => {
        const cut = round.before[place] as Round['before'][number];
        return sectionOf(round, cut) === normalizeSectionId(section.id);
      })
    : all;
  const label = section?.label || section?.id;
  const numbers = said('n').flatMap(({ says }) => numbersIn(says));
  if (numbers.some((place) => !(place in round.before)))
    return { problem: `This round has ${all.length} shots.` };
  // "Shot 2 of the party" may be the party's second.
  if (numbers.some((place) => !inSection.includes(place)))
    return { problem: `Shots are counted from the film's first, and this one is not in ${label}.` };
  if (numbers.length > 0) return { places: numbers, isNamed: true };

  const ordinals = said('o');
  if (ordinals.length > 0) {
    // Ordinals count within the section: where the party has places 3 and 4, its last shot is 4.
    const places = ordinals.flatMap(({ says }) => ordinalIn(says, inSection));
    return places.length > 0 ? { places, isNamed: true } : { problem: SAY_WHICH };
  }
  if (said('p').length > 0) {
    if (!hasPictures) return { problem: SAY_WHICH };
    return pictured.length > 0
      ? { places: pictured, isNamed: true }
      : { problem: 'The picture shows none of the shots of this round.' };
  }
  // "The party shot" is one of many.
  if (section && said('h').length > 0 && said('e').length === 0) return { problem: SAY_WHICH };
  // `isNamed` is false only here, by which readWish tells a whole section from shots picked out of
  // it.
  return inSection.length > 0
    ? { places: inSection, isNamed: false }
    : { problem: `This round shows nothing of ${label}.` };
};
