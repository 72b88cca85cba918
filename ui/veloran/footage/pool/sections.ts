import type { FootageFile } from '../../../../common/films/footage.ts';
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import type { Section } from '../../../../common/films/sections.ts';
import { DEFAULT_SECTIONS } from '../../../film/model/default-sections.ts';
import { insertSection, removeSection, withSectionColor } from '../../../film/model/sections.ts';

/** The sections that clips are tagged with: the host's, or a list of the pool's own. */

export interface PaletteSection {
  id: string;
  name: string;
  color: string;
}

const defaultColor = (index: number): string =>
  DEFAULT_SECTIONS[index % DEFAULT_SECTIONS.length]?.color ?? '';

export const paletteOf = (sections: Section[]): PaletteSection[] =>
  sections.map((section, index) => {
    const name = section.label || section.name || section.id;
    const color = section.color || defaultColor(index);
    const styled = withSectionColor({ ...section, color });
    return { id: section.id, name, color: styled.color };
  });

/** Tells the clips of these sections: others may still carry the tag of one that is gone. */
export const memberOf = (palette: PaletteSection[]) => {
  const ids = new Set(palette.map(({ id }) => normalizeSectionId(id)));
  return ({ tag }: Pick<FootageFile, 'tag'>): boolean => ids.has(normalizeSectionId(tag));
};

export const withStyle = (
  sections: Section[],
  id: string,
  { name, color, now }: { name: string; color: string; now: number },
): Section[] =>
  sections.map((section) =>
    section.id === id
      ? { ...section, label: name, name, color, colorCustomized: true, sectionUpdatedAt: now }
      : section,
  );

const isTimed = (
  section: Section | undefined,
): section is Section & { start: number; end: number } =>
  Number.isFinite(section?.start) && Number.isFinite(section?.end);

/** Where sections divide a song, a new one gets half of the last one's time. */
export const withSection = (sections: Section[], section: Section): Section[] => {
  const last = sections.at(-1);
  if (!isTimed(last)) return [...sections, section];
  return insertSection(sections, sections.length, section, (last.start + last.end) / 2);
};

/** The last one stays. */
export const withoutSection = (sections: Section[], id: string): Section[] => {
  const index = sections.findIndex((section) => section.id === id);
  const removed = sections[index];
  if (!removed || sections.length < 2) return sections;
  return isTimed(removed) ? removeSection(sections, index) : sections.toSpliced(index, 1);
};

/** Puts a section just before the one that it was dropped on. */
export const reordered = (sections: Section[], from: number, to: number): Section[] => {
  const moving = sections[from];
  if (!moving || !sections[to] || from === to) return sections;
  return sections.toSpliced(from, 1).toSpliced(from < to ? to - 1 : to, 0, moving);
};
