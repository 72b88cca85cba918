import type { PreferenceReport } from '../../../common/films/documentary.ts';
import { sectionMeant } from '../highlights/revisions/shots-meant.ts';
import { isAgainst } from '../highlights/revisions/vocabulary.ts';
import { sentencesIn } from '../highlights/revisions/wishes.ts';
import { DAY_PARTS } from './day-parts.ts';

/** Parts of the day that are to be seen, or not. */
export type BrollWish = { request: string; kind: 'include' | 'exclude' | 'other'; parts: string[] };

const ABOUT_PICTURES = /\b(?:show|see|seen|include|pictures?|photos?|shots?|footage|clips?)\b/i;

/** "The couple" is who is to be seen, unless the film has a part of that name. */
const ALWAYS_PARTS = DAY_PARTS.filter((part) => part !== 'couple');

const partsNamed = (text: string, sections: string[]): string[] =>
  [...new Set([...ALWAYS_PARTS, ...sections])].filter((id) =>
    sectionMeant(text, [{ id, label: id }]),
  );

/** "The ceremony, but no party" is two wishes, "the ceremony, in slow motion" is one. */
const clausesOf = (sentence: string, sections: string[]): string[] => {
  const clauses = sentence.split(/\s*,\s*(?:but\s+|and\s+)?|\s+but\s+/i);
  return clauses.every((clause) => partsNamed(clause, sections).length > 0) ? clauses : [sentence];
};

export const readBrollWishes = (text: string, sections: string[]): BrollWish[] =>
  sentencesIn(text)
    .flatMap((sentence) => clausesOf(sentence, sections))
    .map((request) => {
      const parts = partsNamed(request, sections);
      const isWish = parts.length > 0 || ABOUT_PICTURES.test(request);
      if (!isWish) return { request, kind: 'other', parts };
      return { request, kind: isAgainst(request) ? 'exclude' : 'include', parts };
    });

/** Who or what a picture shows beside its part of the day is not known here, so no such wish is met. */
export const reportWish = (
  { request, kind, parts }: BrollWish,
  shown: Set<string>,
): PreferenceReport => {
  if (kind === 'other') return { request, kind, status: 'not_applicable' };
  const isMet = parts.length > 0 && parts.every((part) => shown.has(part) === (kind === 'include'));
  return { request, kind, status: isMet ? 'applied' : 'unavailable' };
};
