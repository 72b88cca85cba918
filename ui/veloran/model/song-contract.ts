import { normalizeSectionId } from './section-id.ts';

/** The service's cut map of a song: which shots a film has, and which section each belongs to. */

export type SlotKind = 'quarter' | 'half' | 'full' | 'bar' | '1.25_bars' | '1.5_bars' | '2_bars';

export interface ContractSlot {
  start: number;
  end: number;
  kind?: SlotKind;
  section?: string;
  /** An older name of `section`. */
  section_id?: string;
  section_label?: string;
  beats?: number;
  transition_start?: boolean;
  transition_end?: boolean;
  opening_slot?: boolean;
  [field: string]: unknown;
}

export interface ContentSection {
  id?: string;
  /** An older name of `id`. */
  section_id?: string;
  label?: string;
  start?: number;
  end?: number;
  requested_start?: number;
  requested_end?: number;
  slot_start_index?: number;
  slot_count?: number;
  [field: string]: unknown;
}

export interface SongContract {
  slots: ContractSlot[];
  content_sections: ContentSection[];
  slot_count?: number;
  timeline_end?: number;
  song_duration?: number;
  preserve_requested_boundaries?: boolean;
  [field: string]: unknown;
}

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
