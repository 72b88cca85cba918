import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section, SectionStyle } from '../../../common/films/sections.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import { withChanges } from '../../shared/keep-identity.ts';

/**
 * The parts of the wedding day along the film's song. A list is in order and without gaps: each
 * section starts where the one before it ends, the first at 0 and the last ends with the song.
 */

type SectionColors = Record<string, string>;

const OUTDOOR = '#fb923c';
const RECEPTION = '#34d399';

const outdoorColors: SectionColors = {
  outdoor: OUTDOOR,
  outside: OUTDOOR,
  outside_photoshoot: OUTDOOR,
  chutz: OUTDOOR,
};

const receptionColors: SectionColors = {
  reception: RECEPTION,
  kabalat_panim: RECEPTION,
  kabbalat_panim: RECEPTION,
};

export const SECTION_COLORS: SectionColors = {
  preparation: '#38bdf8',
  ...outdoorColors,
  ...receptionColors,
  ceremony: '#f87171',
  party: '#c084fc',
  kiseh: '#f472b6',
  couple: '#818cf8',
};

export const SECTION_PALETTE = ['#38bdf8', '#fb923c', '#f472b6', '#a78bfa', '#4ade80', '#f87171'];

export interface SectionPreset {
  title: string;
  subtitle: string;
  color: string;
}

/** By the picker's ids: its "outside_photoshoot" is the section "outdoor". */
export const SECTION_PRESETS = {
  preparation: { title: 'Preparation', subtitle: 'Prep, dress, makeup', color: '#38bdf8' },
  outside_photoshoot: { title: 'Outdoor', subtitle: 'Photos before ceremony', color: OUTDOOR },
  reception: { title: 'Reception', subtitle: 'Guests, cocktail hour', color: RECEPTION },
  kiseh: { title: "Bride's Chair", subtitle: 'Bedeken, walks to ceremony', color: '#f472b6' },
  ceremony: { title: 'Ceremony', subtitle: 'Vows and rings', color: '#f87171' },
  couple: { title: 'Couple', subtitle: 'Romantic moments together', color: '#818cf8' },
  party: { title: 'Party', subtitle: 'First dance, dancing', color: '#c084fc' },
  custom: { title: 'Custom', subtitle: 'Name it yourself', color: '#94a3b8' },
} satisfies Record<string, SectionPreset>;

export type SectionPresetId = keyof typeof SECTION_PRESETS;

export const sectionPresetList: (SectionPreset & { id: SectionPresetId })[] = (
  Object.keys(SECTION_PRESETS) as SectionPresetId[]
)
  .filter((id) => id !== 'kiseh' && id !== 'couple')
  .map((id) => ({ id, ...SECTION_PRESETS[id] }));

const ownColor = (colors: SectionColors, word: string): string | undefined =>
  Object.hasOwn(colors, word) ? colors[word] : undefined;

export const sectionColor = (id: string, index: number): string =>
  ownColor(SECTION_COLORS, normalizeSectionId(id)) ??
  (SECTION_PALETTE[index % SECTION_PALETTE.length] as string);

const asWord = (text: unknown): string =>
  String(text ?? '')
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_');

/** Outdoor and reception sections have one colour, whatever they are called; the user's own stays. */
export const withSectionColor = <S extends SectionStyle & { id?: string }>(section: S): S => {
  if (section.colorCustomized && section.color) return section;
  const words = [section.id, section.name, section.label].map(asWord);
  const color = [outdoorColors, receptionColors]
    .flatMap((colors) => words.map((word) => ownColor(colors, word)))
    .find((found) => found !== undefined);
  return color ? { ...section, color } : section;
};

const startOf = (section: Section | undefined): number => section?.start ?? 0;
const endOf = (section: Section | undefined): number => section?.end ?? 0;
const isPositive = (length: unknown): length is number =>
  Number.isFinite(length) && Number(length) > 0;

export const sectionsTimelineLength = (
  total: number | null | undefined,
  sections: Section[],
): number =>
  isPositive(total)
    ? total
    : Math.max(0, ...sections.map(({ end }) => end ?? 0).filter(Number.isFinite));

export const audibleSongLength = (song: {
  duration?: number | null;
  trimStart?: number | null;
  trimEnd?: number | null;
}): number => {
  const { duration, trimStart, trimEnd } = song;
  if (!duration) return 0;
  return Math.max(0, (isPositive(trimEnd) ? trimEnd : duration) - (trimStart ?? 0));
};

const clip = (sections: Section[], length: number): Section[] =>
  sections
    .map((section) => ({
      ...section,
      start: Math.max(0, startOf(section)),
      end: Math.min(length, section.end ?? length),
    }))
    .filter(({ start, end }) => end > start);

/** The sections stay where they are in the song while the audible window moves under them. */
export const trimSectionsToWindow = (
  sections: Section[],
  oldTrimStart: number,
  newStart: number,
  newEnd: number,
): Section[] => {
  const shift = newStart - oldTrimStart;
  const length = newEnd - newStart;
  const moved = sections.map((section) => ({
    ...section,
    start: startOf(section) - shift,
    end: endOf(section) - shift,
  }));
  const left = clip(moved, length);
  return left.map((section, index) => ({
    ...section,
    ...(index === 0 && { start: 0 }),
    ...(index === left.length - 1 && { end: length }),
  }));
};

export const moveSection = (sections: Section[], from: number, to: number): Section[] => {
  const moving = sections[from];
  if (!moving || !sections[to] || from === to) return sections;
  let start = startOf(sections[0]);
  const moved = sections.toSpliced(from, 1).toSpliced(to, 0, moving);
  return moved.map((section, index) => {
    // Sums of lengths may miss the film's end by a hair.
    const isLast = index === moved.length - 1;
    const end = isLast ? endOf(sections.at(-1)) : start + endOf(section) - startOf(section);
    const placed = { ...section, start, end };
    start = end;
    return placed;
  });
};

/** Gives a new section the time that is split off at `time` from the one before its position. */
export const insertSection = (
  sections: Section[],
  position: number,
  section: Section,
  time: number,
): Section[] => {
  const split = sections[Math.max(0, position - 1)];
  if (!split) return [section];
  if (position <= 0)
    return [
      { ...section, start: split.start, end: time },
      { ...split, start: time },
      ...sections.slice(1),
    ];
  return sections.toSpliced(
    position - 1,
    1,
    { ...split, end: time },
    { ...section, start: time, end: split.end },
  );
};

/** The section's time goes to the one before it; that of the first to the one after it. */
export const removeSection = (sections: Section[], index: number): Section[] => {
  const removed = sections[index];
  const heir = sections[index === 0 ? 1 : index - 1];
  if (!removed || !heir) return sections;
  const grown = index === 0 ? { ...heir, start: removed.start } : { ...heir, end: removed.end };
  return sections.flatMap((section) => {
    if (section === removed) return [];
    return section === heir ? [grown] : [section];
  });
};

const SHORTEST = 1;

/** Closes gaps and overlaps, and gives each section a second at least where there is room for it. */
export const normalizeSectionSpans = (sections: Section[], length: number): Section[] => {
  const shortest = Math.min(SHORTEST, length / sections.length);
  let start = 0;
  return sections.map((section, index) => {
    const following = sections.length - index - 1;
    const wanted = startOf(sections[index + 1]);
    const end =
      following === 0
        ? length
        : Math.min(Math.max(wanted, start + shortest), length - following * shortest);
    const placed = withChanges(section, { start, end });
    start = end;
    return placed;
  });
};

/** For a film that became shorter or longer. */
export const fitSectionsToLength = (
  sections: Section[],
  oldLength: number,
  newLength: number,
): Section[] => {
  if (!isPositive(newLength) || newLength === oldLength || sections.length === 0) return sections;
  const left = clip(sections, newLength);
  const last = left.at(-1);
  if (!last) return sections;
  return normalizeSectionSpans(left.with(-1, { ...last, end: newLength }), newLength);
};

export const sameSpans = (one: Section[], other: Section[]): boolean =>
  one.length === other.length &&
  one.every(({ start, end }, index) => start === other[index]?.start && end === other[index]?.end);

const withoutSpan = ({ start: _start, end: _end, ...rest }: Section) => rest;

/** Tells a resize of the sections from every other edit. */
export const onlyBoundariesMoved = (before: Section[], after: Section[]): boolean =>
  before.length > 0 &&
  before.length === after.length &&
  before.every((section, index) =>
    deepEqual(withoutSpan(section), withoutSpan(after[index] as Section)),
  ) &&
  !sameSpans(before, after);

/** The name that users read: their own, whatever an older film called the section otherwise. */
export const sectionDisplayLabel = ({
  id,
  label,
  colorCustomized,
}: Pick<Section, 'id' | 'label' | 'colorCustomized'>): string => {
  if (colorCustomized && label) return label;
  const known = normalizeSectionId(id);
  if (known === 'ceremony') return 'Ceremony';
  return known === 'party' ? 'Party' : label || id || '';
};

/** Every section of a film as the flow works with it, whichever version stored it. */
export const normalizeSections = (sections: Section[] | null | undefined): Section[] =>
  (Array.isArray(sections) ? sections : []).map((section) => {
    const id = normalizeSectionId(section.id);
    return withSectionColor({
      ...section,
      id,
      label: sectionDisplayLabel(section),
    });
  });
