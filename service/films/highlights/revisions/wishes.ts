import { type ClipsNamed, readClipNames } from './clip-names.ts';
import { bringsInSection, replacementIn } from './replacements.ts';
import { type Meaning, sectionMeant, shotsMeant, withoutName } from './shots-meant.ts';
import {
  type Asked,
  askedIn,
  countIn,
  degreesIn,
  isAboutAll,
  isAboutOne,
  isAboutOrder,
  isAgainst,
  isAgainstAll,
  isFor,
} from './vocabulary.ts';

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
  | { kind: 'refused'; reason: string }
);

const NOT_UNDERSTOOD =
  'This was not understood. Ask for another shot, longer or shorter shots, more or less of a section, a film without a clip, or a turned picture.';

const askedOf = (rest: string, meaning: Meaning): Asked | undefined =>
  askedIn(rest, {
    namesSection: sectionMeant(rest, meaning.round.sections) !== undefined,
    namesReplacement: replacementIn(rest, meaning) !== undefined,
  });

const readClipWish = (request: string, { named, rest }: ClipsNamed): Wish => {
  const isOnlyAgainst = isAgainst(rest) && !(named.length > 1 && isFor(rest));
  return isOnlyAgainst
    ? { request, kind: 'without', files: named }
    : {
        request,
        kind: 'refused',
        reason: 'A clip can be left out by its name, not put in. Drag it into the film instead.',
      };
};

const readWish = (request: string, meaning: Meaning): Wish => {
  const refused = (reason: string): Wish => ({ request, kind: 'refused', reason });
  const { round } = meaning;
  const clips = readClipNames(request, round.files);
  const { named, rest, unknown } = clips;
  if (unknown) return refused(`${unknown} is not among the clips of this film.`);
  if (named.length > 0) return readClipWish(request, clips);

  const kind = askedOf(rest, meaning);
  if (!kind) return refused(NOT_UNDERSTOOD);
  const section = sectionMeant(rest, round.sections);
  if (section && isAgainstAll(withoutName(rest, section)))
    return { request, kind: 'none', section: section.id, label: section.label || section.id };
  if (kind === 'more' || kind === 'less') {
    if (!section) return refused('Say of which section of the film.');
    const { id, label } = section;
    return { request, kind, section: id, label: label || id, shots: countIn(rest) };
  }

  const replacement = kind === 'another' ? replacementIn(rest, meaning) : undefined;
  if (replacement?.isInFilm === false)
    return refused(`This film has no section for the ${replacement.section}.`);
  const toGo = replacement?.rest ?? rest;
  const meant = shotsMeant(toGo, meaning);
  if (meant && 'problem' in meant) return refused(meant.problem);
  const isForAll = kind === 'longer' || kind === 'shorter' || isAboutAll(toGo);
  const isOneOfMany = kind === 'another' && meant?.isNamed === false && isAboutOne(toGo);
  if ((!meant || isOneOfMany) && !isForAll)
    return refused('Say which shot: by its number, its time in the film, or a picture of it.');
  const places = meant?.places ?? [...round.before.keys()];
  const isNamed = meant?.isNamed ?? false;
  if (kind === 'turn') return { request, kind, places, degrees: degreesIn(rest) };
  if (kind !== 'another') return { request, kind, places, isNamed };
  if (!replacement && places.length === 2 && isAboutOrder(rest) && isFor(rest))
    return refused('Drag shots on the board to change their order.');
  return { request, kind, places, isNamed, section: replacement?.section };
};

/** "1.", "2)" or a dash before an entry of a list. */
const LIST_MARKS = /^[ \t]*(?:\d+[.)]|[-*•–])\s+/gm;
const SENTENCE_ENDS = /(?<=[.!?…])\s+|[;\r\n•]+/;
const JOINTS = /(\s*,\s*(?:and\s+|but\s+|then\s+)?|\s+(?:and|but|then|also|plus)\s+)/i;

const outlineOf = (clause: string, meaning: Meaning) => {
  const { named, rest } = readClipNames(clause, meaning.round.files);
  return { asked: askedOf(rest, meaning), names: named.length > 0 };
};

/** Whether a part of a sentence asks for something of its own, and not only with what was said before. */
const isWishOfItsOwn = (part: string, before: string, meaning: Meaning): boolean => {
  const { asked, names } = outlineOf(part, meaning);
  if (!asked) return false;
  const earlier = outlineOf(before, meaning);
  // In "shot 2 and shot 4 are bad" the first part says nothing by itself.
  if (!earlier.asked && !earlier.names) return false;
  if (names || asked !== earlier.asked) return true;
  const meant = shotsMeant(part, meaning);
  // "Remove shot 2 and use another party shot": the second part tells what comes in its place.
  const isReplacement =
    asked === 'another' && ((isFor(part) && isAboutOne(part)) || bringsInSection(part, meaning));
  return meant !== undefined && ('problem' in meant || meant.isNamed || !isReplacement);
};

/** "Another shot at 0:12 and a longer party" is two wishes, "shots 3 and 5" belongs to one. */
const clausesOf = (sentence: string, meaning: Meaning): string[] => {
  const [first = '', ...others] = sentence.split(JOINTS);
  const clauses = [first];
  for (let at = 0; at < others.length; at += 2) {
    const [joint = '', part = ''] = others.slice(at, at + 2);
    const before = clauses.at(-1) ?? '';
    if (isWishOfItsOwn(part, before, meaning)) clauses.push(part);
    else clauses[clauses.length - 1] = before + joint + part;
  }
  return clauses;
};

export const sentencesIn = (notes: string): string[] =>
  notes
    .replace(LIST_MARKS, '')
    .split(SENTENCE_ENDS)
    .map((sentence) => sentence.trim())
    .filter((sentence) => /[\p{L}\d]/u.test(sentence));

/** What an editor wrote, wish by wish, in the words it was written in. */
export const readWishes = (notes: string, meaning: Meaning): Wish[] =>
  sentencesIn(notes)
    .flatMap((sentence) => clausesOf(sentence, meaning))
    .map((clause) => readWish(clause, meaning));
