import type { MediaPoolClip, PoolSection } from '../../../common/projects/media-pool-project.ts';
import { DEFAULT_SECTIONS } from '../../film/model/default-sections.ts';
import { withSectionColor } from '../../film/model/sections.ts';
import { clamp } from '../../shared/clamp.ts';
import { isSameList } from '../../shared/is-same-list.ts';
import { mapSame } from '../../shared/keep-identity.ts';

/** The sections of a media pool, in the order of the film. */

const DEFAULT_PCT = 15;

/** No film gets these sections any more: an old pool keeps them as long as clips are in them. */
const FORMER = new Set(['kiseh', 'couple']);

export const defaultSections = (): PoolSection[] =>
  DEFAULT_SECTIONS.map((section) => ({ ...section }));

/** The list as an editor begins with it; the same one when there is nothing to mend. */
export const startSections = (sections: PoolSection[], clips: MediaPoolClip[]): PoolSection[] => {
  const used = new Set(clips.map(({ tag }) => tag));
  const kept = sections.filter(({ id }) => !FORMER.has(id) || used.has(id));
  const started = mapSame(kept, (section) => {
    const colored = withSectionColor(section);
    return colored.color.toLowerCase() === section.color.toLowerCase() ? section : colored;
  });
  return isSameList(sections, started) ? sections : started;
};

export const addSection = (
  sections: PoolSection[],
  added: Pick<PoolSection, 'id' | 'name' | 'color'>,
): PoolSection[] =>
  sections.some(({ id }) => id === added.id)
    ? sections
    : [...sections, { ...added, pct: DEFAULT_PCT }];

/** Puts a section just before the one that it was dropped on. */
export const moveSection = (sections: PoolSection[], from: number, to: number): PoolSection[] => {
  const moving = sections[from];
  if (!moving || !sections[to] || from === to) return sections;
  return sections.toSpliced(from, 1).toSpliced(from < to ? to - 1 : to, 0, moving);
};

/** The last one stays. */
export const removeSection = (sections: PoolSection[], id: string): PoolSection[] =>
  sections.length > 1 ? sections.filter((section) => section.id !== id) : sections;

export const editSection = (
  sections: PoolSection[],
  id: string,
  { name, color }: Pick<PoolSection, 'name' | 'color'>,
): PoolSection[] => {
  const trimmed = name.trim();
  if (!trimmed) return sections;
  return sections.map((section) =>
    section.id === id ? { ...section, name: trimmed, color, colorCustomized: true } : section,
  );
};

/** Moves share across the border between two neighbours among the `shown`; the others keep theirs. */
export const shiftShare = (
  sections: PoolSection[],
  shown: PoolSection[],
  { border, by }: { border: number; by: number },
): PoolSection[] => {
  const [left, right] = shown.slice(border, border + 2);
  if (!left || !right) return sections;
  const pair = left.pct + right.pct;
  const least = Math.min(1, pair / 2);
  const share = clamp(left.pct + by, least, pair - least);
  const pcts = new Map([
    [left.id, share],
    [right.id, pair - share],
  ]);
  return sections.map((section) => ({ ...section, pct: pcts.get(section.id) ?? section.pct }));
};
