import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import { SHORTEST_SECTION } from './cut-joins.ts';
import { insertSection, sectionColor } from './sections.ts';
import type { Transition } from './transitions.ts';

/** The sections that a film begins with, and where in its story another one belongs. */

const DEFAULT_STORY_SECTIONS = [
  { id: 'preparation', label: 'Preparation' },
  { id: 'outdoor', label: 'Outdoor' },
  { id: 'reception', label: 'Reception' },
  { id: 'ceremony', label: 'Ceremony' },
  { id: 'party', label: 'Party' },
];

const SECTION_STORY_ORDER = [
  'preparation',
  'outdoor',
  'reception',
  'kiseh',
  'ceremony',
  'couple',
  'party',
];

/** The editor's own sections come last. */
const storyRank = ({ id }: Section): number => {
  const rank = SECTION_STORY_ORDER.indexOf(id);
  return rank < 0 ? SECTION_STORY_ORDER.length : rank;
};

/** Sections that nobody has shaped share the music, in the order of the day. */
export const evenStory = (sections: Section[], length: number): Section[] =>
  [...sections]
    .sort((one, other) => storyRank(one) - storyRank(other))
    .map((section, index, { length: count }) => ({
      ...section,
      color: section.color || sectionColor(section.id, index),
      start: (length * index) / count,
      end: (length * (index + 1)) / count,
    }));

export const defaultStory = (length: number): Section[] =>
  evenStory(DEFAULT_STORY_SECTIONS, length);

const AS_LAID_OUT = 0.5;
/** A boundary moves by this share of a section at most. */
const FARTHEST = 0.6;
const MOVED = 0.05;

/** Moves the boundaries of an even layout to the turns of the music; any other layout stays. */
export const fitStoryToMusic = (
  sections: Section[],
  transitions: Transition[],
  length: number,
): Section[] => {
  const count = sections.length;
  const even = length / count;
  const isAt = (time: number | undefined, place: number) =>
    Math.abs((time ?? 0) - place) < AS_LAID_OUT;
  if (!sections.every(({ start, end }, at) => isAt(start, even * at) && isAt(end, even * (at + 1))))
    return sections;

  const turns = transitions
    .map(({ time }) => time)
    .filter((time) => time > 1 && time < length - 1)
    .sort((a, b) => a - b);
  if (turns.length === 0 || length < count * SHORTEST_SECTION) return sections;
  const cuts = [0];
  for (let index = 1; index < count; index++) {
    const place = even * index;
    const from = (cuts.at(-1) as number) + SHORTEST_SECTION;
    const to = length - (count - index) * SHORTEST_SECTION;
    let cut = place;
    let nearest = even * FARTHEST;
    for (const time of turns) {
      const distance = Math.abs(time - place);
      if (time <= from || time >= to || distance >= nearest) continue;
      nearest = distance;
      cut = time;
    }
    cuts.push(Math.min(to, Math.max(from, cut)));
  }
  cuts.push(length);

  const fitted = sections.map((section, index) => ({
    ...section,
    color: section.color || sectionColor(section.id, index),
    start: cuts[index] as number,
    end: cuts[index + 1] as number,
  }));
  const wasMoved = fitted.some(
    ({ start, end }, index) =>
      Math.abs(start - Number(sections[index]?.start)) > MOVED ||
      Math.abs(end - Number(sections[index]?.end)) > MOVED,
  );
  return wasMoved ? fitted : sections;
};

/** A section of the editor's own comes last. */
const storyPosition = (sections: Section[], id: string): number => {
  const rank = SECTION_STORY_ORDER.indexOf(id);
  const later = sections.findIndex((section) => SECTION_STORY_ORDER.indexOf(section.id) > rank);
  return rank < 0 || later < 0 ? sections.length : later;
};

/**
 * Puts a section where the story has it, into the time of the one before it; `snap` chooses where
 * that one is split. The same list comes back when there is no room, or when it is there already.
 */
export const addToStory = (
  sections: Section[],
  added: Section,
  snap: (middle: number) => number,
): Section[] => {
  const id = normalizeSectionId(added.id);
  const position = storyPosition(sections, id);
  const split = sections[Math.max(0, position - 1)];
  if (!split || sections.some((section) => normalizeSectionId(section.id) === id)) return sections;
  const from = Number(split.start) + SHORTEST_SECTION;
  const to = Number(split.end) - SHORTEST_SECTION;
  if (to < from) return sections;
  const time = Math.min(to, Math.max(from, snap((from + to) / 2)));
  return insertSection(sections, position, added, time);
};
