import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import {
  SECTION_PRESETS,
  type SectionPreset,
  type SectionPresetId,
  sectionColor,
  sectionPresetList,
} from './sections.ts';

/** What can be chosen when a film gets another section, and the section that a choice makes. */

export interface SectionChoice {
  /** The picker's id of a preset or of a section of the project; "custom" for a new one. */
  type: string;
  /** A section that the project has already. */
  section?: Section;
  customName?: string;
  customColor?: string;
}

export interface SectionOption extends Partial<SectionPreset> {
  id: string;
  title: string;
  color: string;
  section?: Section;
}

export const CUSTOM_SECTION_COLORS = [
  '#38bdf8',
  '#34d399',
  '#fbbf24',
  '#f87171',
  '#818cf8',
  '#f472b6',
  '#fb923c',
  '#a3e635',
  '#22d3ee',
  '#c084fc',
  '#e879f9',
  '#6ee7b7',
];

/** The picker knows the section "outdoor" by another id. */
export const pickerId = (id: string): string => {
  const known = normalizeSectionId(id);
  return known === 'outdoor' ? 'outside_photoshoot' : known;
};

const nameOf = ({ label, name }: Section): string | undefined => label || name;

/** A preset shows the project's own section where there is one; its others follow the presets. */
export const sectionOptions = (project: Section[], allowNew: boolean): SectionOption[] => {
  const presets = sectionPresetList
    .filter(({ id }) => allowNew || id !== 'custom')
    .map((preset): SectionOption => {
      const section = project.find(({ id }) => pickerId(id) === preset.id);
      if (!section) return preset;
      const title = nameOf(section) ?? preset.title;
      return { ...preset, title, color: section.color || preset.color, section };
    });
  const shown = new Set(presets.map(({ id }) => id));
  const others = project
    .filter(({ id }) => !shown.has(pickerId(id) as SectionPresetId))
    .map((section, index) => ({
      id: pickerId(section.id),
      title: nameOf(section) ?? section.id,
      color: section.color || sectionColor(section.id, index),
      section,
    }));
  return [...presets, ...others];
};

/** The colour that a new section begins with: one that is still free, else any. */
export const freeSectionColor = (used: string[]): string => {
  const taken = new Set(used.map((color) => color.toLowerCase()));
  const free = CUSTOM_SECTION_COLORS.find((color) => !taken.has(color));
  const any = Math.floor(Math.random() * CUSTOM_SECTION_COLORS.length);
  return free ?? (CUSTOM_SECTION_COLORS[any] as string);
};

/** `place`: which one of the film's sections it becomes. */
export const chosenSection = (
  { type, section, customName, customColor }: SectionChoice,
  { now, place }: { now: number; place: number },
): Section => {
  if (type === 'custom' && !section)
    return {
      id: `custom_${now}`,
      label: customName || SECTION_PRESETS.custom.title,
      color: customColor || SECTION_PRESETS.custom.color,
    };
  const preset: SectionPreset | undefined = SECTION_PRESETS[type as SectionPresetId];
  const id = section?.id ?? normalizeSectionId(type);
  return {
    color: preset?.color ?? sectionColor(id, place),
    ...section,
    id,
    label: (section && nameOf(section)) || preset?.title || type,
  };
};
