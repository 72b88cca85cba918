import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type {
  ContentSection,
  ContractSlot,
  SongContract,
} from '../../../common/films/song-contract.ts';

/** The service's cut map of a song: which shots a film has, and which section each belongs to. */

export const slotSection = (slot: ContractSlot): string =>
  normalizeSectionId(slot.section || slot.section_id);

export const contentSectionId = (section: ContentSection): string =>
  normalizeSectionId(section.id || section.section_id);

/** The kinds whose beats older contracts left out; the others always come with theirs. */
const IMPLIED_BEATS = new Map<unknown, number>([
  ['bar', 4],
  ['half', 2],
  ['quarter', 1],
]);

const withBeats = (slot: ContractSlot): ContractSlot => {
  const beats = slot.beats ? undefined : IMPLIED_BEATS.get(slot.kind);
  return beats ? { ...slot, beats } : slot;
};

/** Fills what a stored contract may lack before a film is made from it. */
export const normalizeSongContract = <Contract extends Partial<SongContract> | null | undefined>(
  contract: Contract,
): Contract => {
  if (!Array.isArray(contract?.slots) || !Array.isArray(contract.content_sections)) return contract;
  const slots = contract.slots.map(withBeats);
  const content_sections = contract.content_sections.map((section) => {
    const own = slots.filter((slot) => slotSection(slot) === contentSectionId(section));
    const counted = { ...section, slot_count: section.slot_count ?? own.length };
    const [first, last] = [own[0], own.at(-1)];
    if (!contract.preserve_requested_boundaries || !first || !last) return counted;
    return {
      ...counted,
      requested_start: section.requested_start ?? section.start,
      requested_end: section.requested_end ?? section.end,
      start: first.start,
      end: last.end,
    };
  });
  return { ...contract, slots, content_sections };
};
