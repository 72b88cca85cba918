import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import { type Round, type SectionName, sectionOf } from './round.ts';

/** The shots that a wish is about, or why there are none. */
export type ShotsMeant =
  /** Named one by one, or as all of a section. */
  { places: number[]; isNamed: boolean } | { problem: string };

const ORDINALS = 'first second third fourth fifth sixth seventh eighth ninth tenth'.split(' ');

/** What else people call the parts of a wedding day. */
const OTHER_NAMES: Record<string, string[]> = {
  preparation: ['preparations', 'getting ready', 'prep'],
  outdoor: ['outdoors', 'outside', 'photoshoot', 'photo shoot'],
  ceremony: ['chuppah', 'huppah', 'hupa'],
  party: ['dancing', 'dance', 'dance floor'],
};

const wordPattern = (words: string): RegExp =>
  new RegExp(
    `(?<![\\p{L}\\d])${words.replace(/[^\p{L}\d]+/gu, '[^\\p{L}\\d]+')}(?![\\p{L}\\d])`,
    'iu',
  );

/** "By the lake" is called "the lake" too. */
const withoutSmallWords = (label: string): string =>
  label.replace(/^(?:(?:the|a|an|our|at|by|in|on|of|with)\s+)+/i, '');

const patternsOf = ({ id, label }: SectionName): RegExp[] =>
  [withoutSmallWords(label), id, ...(OTHER_NAMES[normalizeSectionId(id)] ?? [])]
    .filter((name) => /[\p{L}\d]/u.test(name))
    .map((name) => wordPattern(name.trim()));

export const sectionMeant = (text: string, sections: SectionName[]): SectionName | undefined =>
  sections.find((section) => patternsOf(section).some((pattern) => pattern.test(text)));

/** What a text says of a section beside its name. */
export const withoutName = (text: string, section: SectionName): string =>
  patternsOf(section).reduce((rest, pattern) => rest.replace(pattern, ' '), text);

/** A part that most wedding days have, whether or not this film shows it. */
export const usualSectionMeant = (text: string): SectionName | undefined =>
  sectionMeant(
    text,
    Object.keys(OTHER_NAMES).map((id) => ({ id, label: id })),
  );

const RANGE = String.raw`\s*(?:to|until|till|-|–)\s*`;

/** "shot 3", "shots 3, 5 and 7", "shots 3 to 6", "#3": places from 0. */
const numbersIn = (text: string): number[] => {
  const list =
    /(?:\b(?:shots?|cuts?)\s*(?:number|no\.?|nr\.?)?|#)\s*((?:\d+(?![\d:])(?:\s*(?:,|and|&|to|until|till|-|–)\s*(?=\d))?)+)/gi;
  return [...text.matchAll(list)].flatMap(([, numbers = '']) =>
    [...numbers.matchAll(new RegExp(`(\\d+)(?:${RANGE}(\\d+))?`, 'gi'))].flatMap(([, from, to]) => {
      const first = Number(from) - 1;
      const last = to === undefined ? first : Number(to) - 1;
      return Array.from(
        { length: Math.min(1000, Math.max(0, last - first + 1)) },
        (_, n) => first + n,
      );
    }),
  );
};

type Times = { from: number; to: number }[];

/** "0:12", "0:12 to 0:15", "at 12 seconds": times of the film. */
const timesIn = (text: string): Times => {
  const clock = String.raw`(\d{1,3}):(\d{2}(?:[.,]\d+)?)`;
  const secondsOf = (minutes = '0', seconds = '0') =>
    Number(minutes) * 60 + Number(seconds.replace(',', '.'));
  const clocks = [...text.matchAll(new RegExp(`${clock}(?:${RANGE}${clock})?`, 'gi'))].map(
    ([, minutes, seconds, laterMinutes, laterSeconds]) => {
      const from = secondsOf(minutes, seconds);
      return { from, to: laterSeconds ? secondsOf(laterMinutes, laterSeconds) : from };
    },
  );
  const seconds = /\b(?:at|around|near)\s+(\d+(?:[.,]\d+)?)\s*(?:s|secs?|seconds?)\b/gi;
  return [
    ...clocks,
    ...[...text.matchAll(seconds)].map(([, at]) => {
      const from = secondsOf('0', at);
      return { from, to: from };
    }),
  ];
};

const NUMBERS = 'one two three four five six seven eight nine ten'.split(' ');

/** "the first three shots", "the last 2". */
const endsIn = (text: string, among: number[]): number[] => {
  const ends = new RegExp(String.raw`\b(first|last)\s+(\d+|${NUMBERS.join('|')})\b`, 'gi');
  return [...text.matchAll(ends)].flatMap(([, end = '', number = '']) => {
    const count = Number(number) || NUMBERS.indexOf(number.toLowerCase()) + 1;
    return end.toLowerCase() === 'first' ? among.slice(0, count) : among.slice(-count);
  });
};

/** "the third shot", "the 3rd shot", "the last one", of the film or of a section; the first dance is none. */
const ordinalsIn = (text: string, among: number[]): number[] => {
  const ordinals = new RegExp(
    String.raw`\b(?:(${ORDINALS.join('|')}|last)|(\d+)(?:st|nd|rd|th))\b(?!\s+(?:song|section|part|dance|kiss|look)\b)`,
    'gi',
  );
  return [...text.matchAll(ordinals)].flatMap(([, word = '', number]) => {
    const name = word.toLowerCase();
    const place = number ? Number(number) - 1 : ORDINALS.indexOf(name);
    return among.at(name === 'last' ? -1 : place) ?? [];
  });
};

const IN_PICTURE = /\b(?:pictures?|screenshots?|images?|photos?|attached|this|these|here)\b/i;

export type Meaning = {
  round: Round;
  /** Shots that the attached pictures show. */
  pictured: number[];
  hasPictures: boolean;
};

const clockOf = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`;

/** The places named in a text; undefined when it names none. */
export const shotsMeant = (text: string, meaning: Meaning): ShotsMeant | undefined => {
  const { round, pictured, hasPictures } = meaning;
  const all = [...round.before.keys()];

  const numbers = numbersIn(text);
  if (numbers.some((place) => !(place in round.before)))
    return { problem: `This round has ${all.length} shots.` };

  const ends: number[] = [];
  for (const { dur } of round.before) ends.push((ends.at(-1) ?? 0) + dur);
  const length = ends.at(-1) ?? 0;
  const times = timesIn(text);
  if (times.some(({ from }) => from >= length))
    return { problem: `This round ends at ${clockOf(length)}.` };
  const timed = all.filter((place) => {
    const [start, end] = [ends[place - 1] ?? 0, ends[place] ?? 0];
    return times.some(({ from, to }) => from < end && (to > start || from === start));
  });

  const section = sectionMeant(text, round.sections);
  const inSection = section
    ? all.filter(
        (place) =>
          sectionOf(round, round.before[place] as Round['before'][number]) ===
          normalizeSectionId(section.id),
      )
    : all;
  const named = [...numbers, ...timed, ...endsIn(text, inSection), ...ordinalsIn(text, inSection)];
  if (named.length > 0) return { places: [...new Set(named)].sort((a, b) => a - b), isNamed: true };

  if (hasPictures && IN_PICTURE.test(text))
    return pictured.length > 0
      ? { places: pictured, isNamed: true }
      : { problem: 'The picture shows none of the shots of this round.' };
  if (!section) return undefined;
  return inSection.length > 0
    ? { places: inSection, isNamed: false }
    : { problem: `This round shows nothing of ${section.label || section.id}.` };
};

/** A text points at shots by their numbers or times, whatever section it names. */
export const namesShot = (text: string, round: Round): boolean =>
  shotsMeant(text, { round: { ...round, sections: [] }, pictured: [], hasPictures: false }) !==
  undefined;
