/*
 * Carries colours, labels and missing sections from one list of sections into another. Sections
 * are matched by their normalized ids, and styles are settled before anything is added, so that a
 * section known to both lists is restyled and not doubled.
 */
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section, SectionStyle } from '../../../common/films/sections.ts';
import { mapSame } from '../../shared/keep-identity.ts';

/** The higher, the newer a section's colour and label. */
export const styleLevel = ({ sectionUpdatedAt, colorCustomized }: SectionStyle): number =>
  Number(sectionUpdatedAt) || (colorCustomized ? 1 : 0);

export const adoptNewerSectionStyles = (sections: Section[], incoming: Section[]): Section[] =>
  mapSame(sections, (section) => {
    const id = normalizeSectionId(section.id);
    const other = incoming.find((candidate) => normalizeSectionId(candidate.id) === id);
    // Equal levels keep the section's own style; one without a colour takes whatever colour the
    // other has.
    if (!other?.color || (section.color && styleLevel(other) <= styleLevel(section))) {
      return section;
    }
    const { color, colorCustomized, sectionUpdatedAt } = other;
    const label = other.label || other.name || section.label;
    const isSame =
      color === section.color &&
      label === section.label &&
      sectionUpdatedAt === section.sectionUpdatedAt;
    return isSame ? section : { ...section, color, colorCustomized, sectionUpdatedAt, label };
  });

/** Adds the sections that are missing: each takes the second half of the last one's time. */
export const mergeSectionLists = (sections: Section[], incoming: Section[], end = 0): Section[] => {
  let merged = adoptNewerSectionStyles(sections, incoming);
  for (const section of incoming) {
    const id = normalizeSectionId(section.id);
    // Checked against the growing list, so an id that comes twice is added once.
    if (!id || merged.some((known) => normalizeSectionId(known.id) === id)) continue;
    const last = merged.at(-1);
    const lastEnd = last?.end || end || merged.length + 1;
    // With a last section from 0 to 10, the first addition cuts it to 0–5 and takes 5–10; a second
    // one takes 7.5–10. The incoming times are not used.
    const middle = last ? ((last.start ?? 0) + lastEnd) / 2 : 0;
    merged = [
      ...merged.slice(0, -1),
      ...(last ? [{ ...last, end: middle }] : []),
      { ...section, id, start: middle, end: lastEnd },
    ];
  }
  return merged;
};
