/*
 * Reconciles a film's sections with its cut map, the shots laid over a song, from either side.
 * refitContractToSections moves changed boundaries to joins between shots and hands each shot to a
 * section, or gives up with null. fitSectionsToCutMap leaves the shots alone, snaps the sections
 * to their borders and throws when that fails. Both relabel the slots and rebuild the content
 * sections, so that shots and sections agree. The other functions choose, compare, recount or
 * build such contracts and leave their input unchanged.
 */
import type { BoardEdits, FixedSectionMap } from '../../../common/films/board-edits.ts';
import type { Review } from '../../../common/films/review.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import type {
  ContentSection,
  ContractSlot,
  SlotKind,
  SongContract,
} from '../../../common/films/song-contract.ts';
import { activeRound } from './active-round.ts';
import { moveBoundaryToCutJoin, nearestTime } from './cut-joins.ts';
import { contentSectionId, slotSection } from './song-contract.ts';

/** Keeps a cut map in step with the sections without asking the service again. */

/** The boundary was not touched. */
const UNTOUCHED = 0.000001;
/**
 * Slack for a shot's edge against a section's cut, and the least distance between two cuts in
 * fitSectionsToCutMap.
 */
const SAME_CUT = 0.001;
const SAME_SECTION = 0.03;

export interface FittedContract {
  sections: Section[];
  contract: SongContract;
}

/**
 * The requested bound wins over start, which refitContractToSections sets to the first shot's real
 * start. With neither, the result is NaN, which isNear refuses at any tolerance.
 */
const startOf = ({ requested_start, start }: ContentSection): number =>
  Number(requested_start ?? start);
const endOf = ({ requested_end, end }: ContentSection): number => Number(requested_end ?? end);

const isNear = (one: unknown, other: unknown, tolerance: number): boolean =>
  Math.abs(Number(one) - Number(other)) <= tolerance;

const ownedBy = (slot: ContractSlot, { id, label }: Section): ContractSlot => ({
  ...slot,
  section: id,
  section_label: label || id,
});

/**
 * A slot without a kind counts as a half. The three usual kinds are present even at 0; another
 * kind gets its entry when first met.
 */
const countKinds = (slots: ContractSlot[]): Partial<Record<SlotKind, number>> => {
  const counts: Partial<Record<SlotKind, number>> = { bar: 0, half: 0, quarter: 0 };
  for (const { kind = 'half' } of slots) counts[kind] = (counts[kind] ?? 0) + 1;
  return counts;
};

/**
 * Wants the same ids in the same order, but compares only the outer edges in time: inner
 * boundaries may differ, since moving those is what the refit is for.
 */
const followsSections = (content: ContentSection[], sections: Section[]): boolean => {
  const [first, last] = [content[0], content.at(-1)];
  return (
    first !== undefined &&
    last !== undefined &&
    content.length === sections.length &&
    content.every(({ id }, index) => id === sections[index]?.id) &&
    isNear(sections[0]?.start, startOf(first), SAME_SECTION) &&
    isNear(sections.at(-1)?.end, endOf(last), SAME_SECTION)
  );
};

/** Null when the cut map cannot follow the sections: it must be asked for anew. */
export const refitContractToSections = (
  contract: SongContract | null | undefined,
  sections: Section[],
): FittedContract | null => {
  const { slots = [], content_sections: content = [] } = contract ?? {};
  if (!contract || slots.length === 0 || !followsSections(content, sections)) return null;

  const wasMoved = (section: Section | undefined, index: number): boolean =>
    !isNear(section?.end, endOf(content[index] as ContentSection), UNTOUCHED);
  let moved = sections;
  // Runs from left to right on the result so far, so an earlier move limits the next one through
  // the section's new start. Without a join in reach the wanted time stays, and the ownership
  // check below decides.
  for (let index = 0; index < sections.length - 1; index++) {
    const section = sections[index] as Section;
    if (wasMoved(section, index))
      moved = moveBoundaryToCutJoin(moved, index, Number(section.end), slots);
  }
  // An unmoved boundary uses the real end of its last shot. With a requested end of 8 and a last
  // shot from 7.5 to 8.3, a cut at 8 would leave that shot without an owner.
  const cuts = moved
    .slice(0, -1)
    .map((section, index) => Number((wasMoved(section, index) ? section : content[index])?.end));

  // The first section has no lower limit and the last no upper one. A shot from 3 to 5 with a cut
  // at 4 fits neither side and yields -1, so the whole refit returns null.
  const ownerOf = ({ start, end }: ContractSlot): number =>
    sections.findIndex(
      (_section, index) =>
        (index === 0 || start >= (cuts[index - 1] as number) - SAME_CUT) &&
        (index === sections.length - 1 || end <= (cuts[index] as number) + SAME_CUT),
    );
  const owners = slots.map(ownerOf);
  if (owners.some((owner) => owner < 0)) return null;
  const fitted = slots.map((slot, index) =>
    ownedBy(slot, sections[owners[index] as number] as Section),
  );

  // When the requested boundaries are to be kept, the caller gets its own sections back, and only
  // start and end of the content sections show the real cuts.
  const keeps = contract.preserve_requested_boundaries === true;
  // With owners [0, 0, 1, 1, 1] the second section gets slot_start_index 2 and slot_count 3. A
  // section left without a shot becomes null and undoes the refit.
  const rebuilt = moved.map((section, index): ContentSection | null => {
    const own = fitted.filter((_slot, at) => owners[at] === index);
    const [first, last] = [own[0], own.at(-1)];
    if (!first || !last) return null;
    const requested = keeps ? sections[index] : section;
    return {
      ...content[index],
      ...section,
      start: first.start,
      end: last.end,
      requested_start: requested?.start,
      requested_end: requested?.end,
      slot_start_index: owners.indexOf(index),
      slot_count: own.length,
      counts: countKinds(own),
    };
  });
  if (rebuilt.includes(null)) return null;
  return {
    sections: keeps ? sections : moved,
    contract: { ...contract, slots: fitted, content_sections: rebuilt as ContentSection[] },
  };
};

/**
 * Where each section's last shot ends, or would be best to end. A border that nobody moved keeps its
 * shots: it may have been laid on a bar, with another cut nearer to it.
 */
const wantedEnds = (sections: Section[], base: SongContract | null | undefined): number[] =>
  sections.map(({ id, end }, index) => {
    const known = base?.content_sections?.[index];
    // For a kept border the last shot's real end is wanted: a section ending at 8 whose last shot
    // runs to 8.02 asks for 8.02.
    const isKept = known?.id === id && isNear(end, endOf(known), SAME_SECTION);
    const own = normalizeSectionId(id);
    const last = isKept && base?.slots.findLast((slot) => slotSection(slot) === own);
    return last ? last.end : Number(end);
  });

/** Lays the sections over cuts that stay where they are; raises when they cannot. */
export const fitSectionsToCutMap = (
  { slots, songEnding }: FixedSectionMap,
  sections: Section[],
  base: SongContract | null | undefined,
): FittedContract => {
  const [first, last] = [slots[0], slots.at(-1)];
  if (!first || !last) throw new Error('Missing cut map');
  const borders = [...new Set(slots.flatMap(({ start, end }) => [start, end]))];
  const cuts = [first.start];
  // Each cut must lie behind the one before it and ahead of the last shot's end, so no section
  // shrinks to nothing. With shots of one second from 0 to 4 and wanted ends of 1.4 and 1.3, the
  // cuts are 1 and 2. Once the borders run out, the fit throws.
  for (const end of wantedEnds(sections, base).slice(0, -1)) {
    const from = (cuts.at(-1) as number) + SAME_CUT;
    const free = borders.filter((time) => time >= from && time <= last.end - SAME_CUT);
    const cut = nearestTime(free, end);
    if (cut === null) throw new Error('No cut boundary available');
    cuts.push(cut);
  }
  cuts.push(last.end);
  // The last picture gives way to black while the song rings out, which is its section's as well.
  const songEnd = Math.max(last.end, Number(sections.at(-1)?.end) || 0);
  const fitted = sections.map((section, index) => ({
    ...section,
    start: cuts[index] as number,
    end: index === sections.length - 1 ? songEnd : (cuts[index + 1] as number),
  }));

  const owners = slots.map(({ start, end }) =>
    fitted.findIndex(
      (section) => section.start - UNTOUCHED <= start && end <= section.end + UNTOUCHED,
    ),
  );
  if (owners.some((owner) => owner < 0)) throw new Error('Cut crosses section boundary');
  const placed = slots.map((slot, index) => {
    const { id, label } = fitted[owners[index] as number] as Section;
    return { ...slot, section: id, ...(label && { section_label: label }) };
  });
  // The requested bounds repeat the fitted ones, so contractMatchesSections accepts this pair.
  // timeline_end stops at the last shot even where the last section runs on with the song.
  return {
    sections: fitted,
    contract: {
      ...base,
      slots: placed,
      content_sections: fitted.map((section, index) => ({
        ...section,
        requested_start: section.start,
        requested_end: section.end,
        slot_start_index: owners.indexOf(index),
        slot_count: owners.filter((owner) => owner === index).length,
      })),
      slot_count: placed.length,
      timeline_end: last.end,
      song_ending: songEnding,
    },
  };
};

/** The cuts that a board keeps while its sections change. */
export const boardCutMap = (
  edits: BoardEdits,
  rounds: DraftRound[],
  contract: SongContract | null | undefined,
): FixedSectionMap => {
  if (edits.fixedSectionMap) return edits.fixedSectionMap;
  // The ending follows the source of the slots below: the active round's while a resize works on
  // its base slots, otherwise that of the round's contract or the given one.
  const ending = edits.resizeBaseSlots
    ? activeRound(edits, rounds)?.songEnding
    : (edits.roundContract ?? contract)?.song_ending;
  return {
    slots: edits.resizeBaseSlots ?? edits.roundSlots ?? contract?.slots ?? [],
    songEnding: ending ?? null,
  };
};

/** The cut map that the footage steps count by: the board's, until other footage is chosen. */
export const recountContractSlots = (
  preflight: SongContract | null,
  review: Review | null,
  isMadeAnew: boolean,
): SongContract | null => {
  const contract = review?.song_contract;
  if (isMadeAnew || !contract?.slots?.length) return preflight;
  return {
    ...contract,
    content_sections: (contract.content_sections ?? []).map((section) => ({
      ...section,
      slot_count: contract.slots.filter((slot) => slotSection(slot) === contentSectionId(section))
        .length,
    })),
  };
};

/** Each section's pattern of shots, for a new song to keep. */
export const slotKindsBySection = (
  contract: SongContract | null | undefined,
  sections: Section[],
): Record<string, SlotKind[]> => {
  // Slots may spell a section in another way, so the kinds are filed under the spelling in
  // sections; an unknown section keeps its own.
  const spelled = new Map(sections.map(({ id }) => [normalizeSectionId(id), id]));
  const kinds = new Map<string, SlotKind[]>();
  // Sorting a copy puts the pattern in playing order and leaves the contract's slots as they were.
  for (const { section, kind = 'half' } of (contract?.slots ?? []).toSorted(
    (a, b) => a.start - b.start,
  )) {
    if (!section) continue;
    const id = spelled.get(normalizeSectionId(section)) ?? section;
    kinds.set(id, [...(kinds.get(id) ?? []), kind]);
  }
  return Object.fromEntries(kinds);
};

/**
 * Stricter than followsSections, since inner boundaries must agree too. Two empty lists do not
 * match.
 */
export const contractMatchesSections = (
  contract: SongContract | null | undefined,
  sections: Section[],
): boolean => {
  const content = contract?.content_sections ?? [];
  return (
    content.length > 0 &&
    content.length === sections.length &&
    content.every((known, index) => {
      const section = sections[index];
      return (
        known.id === section?.id &&
        isNear(section?.start, startOf(known), SAME_SECTION) &&
        isNear(section?.end, endOf(known), SAME_SECTION)
      );
    })
  );
};

/** The sections that the cuts were laid for. */
export const contractSections = ({ content_sections = [] }: SongContract): Section[] =>
  content_sections.map((content) => {
    const { label, color } = content;
    const style = { ...(label && { label }), ...(color && { color }) };
    return {
      id: contentSectionId(content),
      ...style,
      start: startOf(content),
      end: endOf(content),
    };
  });

/** The cut map of the board's current round. */
export const contractForRound = (
  { roundContract, roundSlots = [] }: BoardEdits,
  contract: SongContract | null | undefined,
  sections: Section[],
): SongContract => ({
  ...(roundContract ?? contract),
  slots: structuredClone(roundSlots),
  content_sections: sections.map((section) => ({
    ...section,
    requested_start: section.start,
    requested_end: section.end,
  })),
});
