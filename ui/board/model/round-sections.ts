import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { ContractSlot, SongContract } from '../../../common/films/song-contract.ts';
import type { Song } from '../../../common/films/songs.ts';

/** The sections of a rendered round, and how its edits begin to follow other cuts. */

const sectionsOfSlots = (slots: ContractSlot[]): Section[] => {
  const sections = new Map<string, Section>();
  for (const { section, section_id, start, end } of slots) {
    const id = normalizeSectionId(section ?? section_id);
    const known = sections.get(id);
    sections.set(id, {
      id,
      start: Math.min(known?.start ?? start, start),
      end: Math.max(known?.end ?? end, end),
    });
  }
  return [...sections.values()];
};

export const sectionsForRound = (
  { roundSections, roundSlots = [], roundContract }: BoardEdits,
  projectSections: Section[],
): Section[] => {
  const colors = new Map(roundContract?.content_sections?.map(({ id, color }) => [id, color]));
  const current = new Map(projectSections.map((section) => [section.id, section]));
  const sections = (roundSections ?? sectionsOfSlots(roundSlots))
    .map((section) => {
      const own = current.get(section.id);
      return {
        ...own,
        ...section,
        color: own?.color ?? section.color ?? colors.get(section.id),
      };
    })
    .sort((a, b) => Number(a.start) - Number(b.start));
  // The song rings out after the last cut, and its last section with it.
  const songEnd = Math.max(...[...sections, ...projectSections].map(({ end }) => Number(end) || 0));
  return sections.map((section, index) =>
    index === sections.length - 1 ? { ...section, end: songEnd } : section,
  );
};

interface Resize {
  slots: ContractSlot[];
  rounds: DraftRound[];
  sections?: Section[];
  contract?: SongContract;
  songs?: Song[];
  /** The cuts so far, where neither the edits nor a round tells them. */
  fallback?: ContractSlot[];
}

/** From here on shots that find no place go to Storage, and come back when there is one. */
export const beginRoundResize = (
  edits: BoardEdits,
  { slots, rounds, sections, contract, songs, fallback = [] }: Resize,
): BoardEdits => {
  const last = rounds.at(-1);
  const old = edits.roundSlots ?? last?.boardWorkspace?.roundSlots ?? fallback;
  const activeRoundPath = edits.activeRoundPath ?? last?.moviePath;
  return {
    ...edits,
    resizeFromSlots: structuredClone(old),
    resizeBaseSlots: edits.resizeBaseSlots ?? structuredClone(old),
    resizeRestored: {},
    roundSlots: slots,
    ...(sections && { roundSections: structuredClone(sections) }),
    ...(contract && { roundContract: { ...structuredClone(contract), slots } }),
    ...(songs && { roundSongs: songs }),
    ...(activeRoundPath && { activeRoundPath }),
  };
};
