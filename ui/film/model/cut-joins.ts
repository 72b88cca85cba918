import type { Section } from '../../../common/films/sections.ts';
import type { ContractSlot } from '../../../common/films/song-contract.ts';

/** Where a section may end: at the joins between shots, but not in the middle of a fast pair. */

const SAME_JOIN = 0.001;
/** No section becomes shorter than this by a move of its boundary. */
export const SHORTEST_SECTION = 1;

const withCut = (sections: Section[], index: number, time: number): Section[] =>
  sections.map((section, at) => {
    if (at === index) return { ...section, end: time };
    return at === index + 1 ? { ...section, start: time } : section;
  });

/** Puts the boundary behind a section anywhere; it stays where its neighbours leave it no room. */
export const moveBoundary = (sections: Section[], index: number, wanted: number): Section[] => {
  const from = Number(sections[index]?.start) + SHORTEST_SECTION;
  const to = Number(sections[index + 1]?.end) - SHORTEST_SECTION;
  if (!(from <= to)) return sections;
  return withCut(sections, index, Math.min(to, Math.max(from, wanted)));
};

export const allowedCutJoins = (slots: ContractSlot[]): number[] =>
  slots.slice(1).flatMap((next, index) => {
    const previous = slots[index] as ContractSlot;
    if (Math.abs(previous.end - next.start) > SAME_JOIN) return [];
    const isPair =
      previous.section === next.section &&
      (previous.kind === 'quarter' || next.kind === 'quarter') &&
      !previous.transition_end &&
      !next.transition_start;
    return isPair ? [] : next.start;
  });

/** The nearest of the times; the first one met when two are as near. */
export const nearestTime = (times: number[], wanted: number): number | null => {
  let nearest: number | null = null;
  for (const time of times)
    if (nearest === null || Math.abs(time - wanted) < Math.abs(nearest - wanted)) nearest = time;
  return nearest;
};

/** Where the boundary behind a section would land; null when no join lies within reach. */
export const cutJoinNear = (
  sections: Section[],
  index: number,
  wanted: number,
  slots: ContractSlot[],
): number | null => {
  const [before, after] = [sections[index], sections[index + 1]];
  if (!before || !after) return null;
  const from = Number(before.start) + SHORTEST_SECTION;
  const to = Number(after.end) - SHORTEST_SECTION;
  const within = allowedCutJoins(slots).filter((join) => join >= from && join <= to);
  return nearestTime(within, wanted);
};

export const moveBoundaryToCutJoin = (
  sections: Section[],
  index: number,
  wanted: number,
  slots: ContractSlot[],
): Section[] => {
  const join = cutJoinNear(sections, index, wanted, slots);
  return join === null ? sections : withCut(sections, index, join);
};
