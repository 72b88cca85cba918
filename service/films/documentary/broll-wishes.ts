import type { PreferenceReport } from '../../../common/films/documentary.ts';
import { readClauses } from '../highlights/revisions/clauses.ts';
import { sectionMeant } from '../highlights/revisions/section-names.ts';
import { DAY_PARTS } from './day-parts.ts';

/** Parts of the day that are to be seen, or not. */
export type BrollWish = {
  request: string;
  kind: 'include' | 'exclude' | 'other';
  parts: string[];
  /** The parts are all that it speaks of: "the party" is, "the cake at the party" is not. */
  isWhole: boolean;
};

const ABOUT_PICTURES = /\b(?:show|see|seen|include|pictures?|photos?|shots?|footage|clips?)\b/i;

/** "The couple" is who is to be seen, unless the film has a part of that name. */
const ALWAYS_PARTS = DAY_PARTS.filter((part) => part !== 'couple');

const partsNamed = (text: string, sections: string[]): string[] =>
  [...new Set([...ALWAYS_PARTS, ...sections])].filter((id) =>
    sectionMeant(text, [{ id, label: id }]),
  );

/** Words that may turn round what they stand beside. */
const MAY_MEAN_NOT = /[NqXECI]/;
/** Something that a part of the day shows beside other things, as its cake or one dance of it. */
const NO_PART = /[?y]/;

export const readBrollWishes = (text: string, sections: string[]): BrollWish[] => {
  const named = [...new Set([...ALWAYS_PARTS, ...sections])].map((id) => ({ id, label: id }));
  return readClauses(text, { files: [], sections: named }).map(({ says, request, words }) => {
    const letters = words.map(({ letter }) => letter).join('');
    const isAgainst = says === 'gone' || says === 'another' || says === 'less';
    const isUnsure = says === 'unclear' && MAY_MEAN_NOT.test(letters);
    const parts = isUnsure ? [] : partsNamed(request, sections);
    const isWish = isUnsure || parts.length > 0 || ABOUT_PICTURES.test(request);
    const kind = isAgainst ? 'exclude' : 'include';
    return { request, kind: isWish ? kind : 'other', parts, isWhole: !NO_PART.test(letters) };
  });
};

/** Who or what a picture shows beside its part of the day is not known here, so no such wish is met. */
export const reportWish = (
  { request, kind, parts, isWhole }: BrollWish,
  shown: Set<string>,
): PreferenceReport => {
  if (kind === 'other') return { request, kind, status: 'not_applicable' };
  const isMet =
    isWhole && parts.length > 0 && parts.every((part) => shown.has(part) === (kind === 'include'));
  return { request, kind, status: isMet ? 'applied' : 'unavailable' };
};
