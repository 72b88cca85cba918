import { type Clause, readClauses } from './clauses.ts';
import { clipPattern } from './clip-names.ts';
import type { Round } from './round.ts';
import { sectionMeant } from './section-names.ts';
import { type Meaning, SAY_WHICH, type ShotsMeant, shotsMeant } from './shots-meant.ts';
import type { Word } from './words.ts';

export type Wish = { request: string } & (
  | { kind: 'longer' | 'shorter' | 'keep'; places: number[]; isNamed: boolean }
  /** `section`: the part of the day that is to come in their place, where that is said. */
  | { kind: 'another'; places: number[]; isNamed: boolean; section: string | undefined }
  /** Without degrees the people in the picture are to stand. */
  | { kind: 'turn'; places: number[]; degrees: number | null | undefined }
  | { kind: 'without'; files: string[] }
  /** `shots`: how many places the section gains or loses, where that is said. */
  | { kind: 'more' | 'less'; section: string; label: string; shots: number | undefined }
  /** Nothing of a section is to be seen. */
  | { kind: 'none'; section: string; label: string }
  /** `places`: shots that are spoken of in words which nobody understood. */
  | { kind: 'refused'; reason: string; places?: number[] }
);

const NOT_UNDERSTOOD = 'This was not understood.';
const ADVICE =
  'Ask for another shot, longer or shorter shots, more or less of a section, a film without a clip, or a turned picture.';
const ORDER = 'Drag shots on the board to change their order.';
/** "Put the cake at the end", but not "add fireworks at the end". */
const IS_ORDER = /(?<!i)Z|[uno].*iZ/;
const BY_NAME = 'By its name a clip can only be left out. To have it in the film, drag it there.';

/** How far a picture is to be turned, clockwise; null as it was filmed. "Sideways" does not tell. */
const degreesIn = (text: string): number | null | undefined => {
  if (/upside.down|180|half a turn|on (?:its|their) head/i.test(text)) return 180;
  if (/\b(?:left|(?:counter|anti)-?clockwise|270)\b/i.test(text)) return 270;
  if (/\b(?:right|clockwise|90|quarter)\b/i.test(text)) return 90;
  return /\b(?:as (?:it was )?filmed|back)\b/i.test(text) ? null : undefined;
};

const COUNTS = ['one', 'two', 'three', 'four', 'five'];
const COUNTED = new RegExp(String.raw`\b(\d+|${COUNTS.join('|')})\s+(?:more|fewer|less)\b`, 'i');

/** "Two more shots of the party", "a bit less". */
const countIn = (text: string): number | undefined => {
  const [, count = ''] = COUNTED.exec(text) ?? [];
  if (count === '') return /\b(?:a (?:bit|little)|slightly)\b/i.test(text) ? 1 : undefined;
  return Number(count) || COUNTS.indexOf(count.toLowerCase()) + 1;
};

const has = (words: Word[], letters: string): boolean =>
  words.some(({ letter }) => letters.includes(letter));

const clipsIn = (words: Word[], { round }: Meaning): string[] =>
  round.files.filter((file) =>
    words.some(({ letter, says }) => letter === 'f' && clipPattern(file, 'iu').test(says)),
  );

/** The shots that a clause is about; none where it is about all that no other one names. */
const placesOf = (about: Word[][], meaning: Meaning): ShotsMeant => {
  const meant = about.map((one) => shotsMeant(one, meaning));
  const problem = meant.find((some) => 'problem' in some);
  if (problem) return problem;
  const places = meant.flatMap((some) => ('places' in some ? some.places : []));
  return {
    places: [...new Set(places)].sort((a, b) => a - b),
    isNamed: meant.length > 0 && meant.every((some) => 'places' in some && some.isNamed),
  };
};

const readUnclear = ({ request, words }: Clause, meaning: Meaning): Wish => {
  const refused = (reason: string): Wish => {
    const named = words.filter((word) => has([word], 'nt'));
    const meant = placesOf(
      named.map((word) => [word]),
      meaning,
    );
    return { request, kind: 'refused', reason, places: 'places' in meant ? meant.places : [] };
  };
  const unnamed = words.find((word) => has([word], 'zw'));
  const problem = unnamed && shotsMeant([unnamed], meaning);
  if (problem && 'problem' in problem) return refused(problem.problem);
  if (IS_ORDER.test(words.map(({ letter }) => letter).join(''))) return refused(ORDER);
  return refused(has(words, 'f') ? BY_NAME : NOT_UNDERSTOOD);
};

const readWish = (clause: Clause, meaning: Meaning): Wish => {
  const { says, request, about, but, by, words } = clause;
  const { round } = meaning;
  const refused = (reason: string): Wish => ({ request, kind: 'refused', reason });
  if (says === 'unclear') return readUnclear(clause, meaning);

  const files = clipsIn(about.flat(), meaning);
  if (files.length > 0) {
    if (about.some((one) => !has(one, 'f'))) return readUnclear(clause, meaning);
    if (says === 'gone' || (says === 'another' && !by)) return { request, kind: 'without', files };
    if (says !== 'keep') return readUnclear(clause, meaning);
    const places = [...round.before.keys()].filter((at) =>
      files.includes((round.before[at] as Round['before'][number]).file),
    );
    return places.length > 0
      ? { request, kind: 'keep', places, isNamed: true }
      : refused(`${files.join(' and ')} ${files.length > 1 ? 'are' : 'is'} not in this round.`);
  }

  const meant = placesOf(about, meaning);
  if ('problem' in meant) return refused(meant.problem);
  const needsName = !['keep', 'longer', 'shorter'].includes(says);
  if (needsName && about.length === 0) return refused(SAY_WHICH);
  const left = placesOf(but, meaning);
  const { isNamed } = meant;
  const places = meant.places.filter((place) => !('places' in left && left.places.includes(place)));
  const [name] = about.flat().filter((word) => has([word], 's'));
  const section = name && sectionMeant(name.says, round.sections);
  const wholeSection = !isNamed && section;
  const isAboutDay = wholeSection && !has(words, 'hg');
  const amount = (kind: 'more' | 'less'): Wish =>
    wholeSection
      ? {
          ...{ request, kind, section: section.id, label: section.label || section.id },
          shots: countIn(request),
        }
      : refused('Say of which section of the film.');

  switch (says) {
    case 'keep':
      return { request, kind: 'keep', places, isNamed };
    case 'turn':
      return { request, kind: 'turn', places, degrees: degreesIn(request) };
    case 'more':
    case 'less':
      return amount(says);
    // "Longer shots in the party" is about shots, "a longer party" about the party.
    case 'longer':
      return isAboutDay ? amount('more') : { request, kind: 'longer', places, isNamed };
    case 'shorter':
      return isAboutDay ? amount('less') : { request, kind: 'shorter', places, isNamed };
    case 'gone':
    case 'another': {
      if (wholeSection && says === 'gone' && !by)
        return { request, kind: 'none', section: section.id, label: section.label || section.id };
      const other = by && sectionMeant(by.says, round.sections);
      if (by && !other) return refused(`This film has no section for the ${by.says}.`);
      // "Swap shots 5 and 6" keeps both, "swap shot 5" does not.
      const areSeveral = about.length > 1 || (isNamed && places.length !== 1);
      const isOrder = has(words, 'Z') && !by && !has(words, 'a') && areSeveral;
      if (isOrder) return refused(ORDER);
      return { request, kind: 'another', places, isNamed, section: other?.id };
    }
  }
};

/** "No party, no preparation" and "no party or preparation" leave out two parts. */
const apart = (clause: Clause): Clause[] =>
  clause.says === 'gone' && clause.about.length > 1 && clause.about.some((one) => has(one, 's'))
    ? clause.about.map((one) => ({ ...clause, about: [one] }))
    : [clause];

const isAboutRest = ({ says, about }: Clause): boolean =>
  says !== 'unclear' && about.every((one) => has(one, 'r'));

/** "Keep the kiss": something is to stay, and nobody knows which shots show it. */
const keepsUnknown = ({ says, words }: Clause): boolean => {
  const letters = words.map(({ letter }) => letter).join('');
  return says === 'unclear' && /[?y]/.test(letters) && /K|V.*Q|N.*[RXVU]|G/.test(letters);
};

/** What can be asked for is told once, however many wishes nobody understood. */
const withAdvice = (wishes: Wish[]): Wish[] => {
  const isUnclear = (wish: Wish) => wish.kind === 'refused' && wish.reason === NOT_UNDERSTOOD;
  const last = wishes.findLastIndex(isUnclear);
  return wishes.map((wish, at) =>
    at === last ? { ...wish, reason: `${NOT_UNDERSTOOD} ${ADVICE}` } : wish,
  );
};

/** A wish for whatever a section or the film shows. */
const isSweeping = (wish: Wish): boolean =>
  ['none', 'more', 'less'].includes(wish.kind) ||
  (wish.kind !== 'keep' && 'isNamed' in wish && !wish.isNamed);

/** "1.", "2)" or a dash before an entry of a list. */
const LIST_MARKS = /^[ \t]*(?:\d+[.)]|[-*•–])\s+/gm;

/** What an editor wrote, wish by wish, in the words it was written in. */
export const readWishes = (notes: string, meaning: Meaning): Wish[] => {
  const { files, sections, before } = meaning.round;
  const clauses = readClauses(notes.replace(LIST_MARKS, ''), { files, sections }).flatMap(apart);
  const wishes = clauses.map((clause) => readWish(clause, meaning));
  const named = new Set(
    wishes.flatMap((wish, at) =>
      'places' in wish && !isAboutRest(clauses[at] as Clause) ? (wish.places ?? []) : [],
    ),
  );
  const rest = [...before.keys()].filter((place) => !named.has(place));
  const unknown = clauses.find(keepsUnknown);
  const read = wishes.map((wish, at): Wish => {
    if (unknown && isSweeping(wish)) {
      const reason = `Name the shots by their numbers: which ones “${unknown.request}” means is not known.`;
      return { request: wish.request, kind: 'refused', reason };
    }
    return 'places' in wish && isAboutRest(clauses[at] as Clause)
      ? { ...wish, places: rest }
      : wish;
  });
  return withAdvice(read);
};
