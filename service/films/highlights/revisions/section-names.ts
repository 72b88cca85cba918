import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import type { SectionName } from './round.ts';

/** What else people call the parts of a wedding day. */
const OTHER_NAMES: Record<string, string[]> = {
  preparation: ['preparations', 'getting ready', 'prep'],
  outdoor: ['outdoors', 'outside', 'photoshoot', 'photo shoot'],
  ceremony: ['chuppah', 'huppah', 'hupa'],
  party: ['dancing', 'dance', 'dance floor'],
};

/** Parts that most wedding days have, whether or not this film shows them. */
export const USUAL_SECTIONS: SectionName[] = Object.keys(OTHER_NAMES).map((id) => ({
  id,
  label: id,
}));

/** "By the lake" is called "the lake" too. */
const withoutSmallWords = (label: string): string =>
  label.replace(/^(?:(?:the|a|an|our|at|by|in|on|of|with)\s+)+/i, '');

/** The names of a section as parts of a pattern, longest first. */
const namesOf = ({ id, label }: SectionName): string[] =>
  [label, withoutSmallWords(label), id, ...(OTHER_NAMES[normalizeSectionId(id)] ?? [])]
    .map((name) => name.trim())
    .filter((name) => /[\p{L}\d]/u.test(name))
    .sort((a, b) => b.length - a.length)
    .map((name) => name.replace(/[^\p{L}\d]+/gu, '[^\\p{L}\\d]+'));

export const sectionPattern = (section: SectionName, flags = 'iu'): RegExp =>
  new RegExp(`(?<![\\p{L}\\d])(?:${namesOf(section).join('|')})(?![\\p{L}\\d])`, flags);

export const sectionMeant = (text: string, sections: SectionName[]): SectionName | undefined =>
  sections.find((section) => sectionPattern(section).test(text));
