import { normalizeSectionId } from '../../../common/films/section-id.ts';
import { type Fields, listOf, recordOf } from '../../requests/fields.ts';
import type { Slot } from '../../songs/cut-map.ts';

/** The approved cut map with the slots that the film has in the end: some may have been divided. */
export const contractWithSlots = (contract: Fields, slots: Slot[]): Fields => ({
  ...contract,
  slots: slots.map((slot, index) => ({ ...slot, index })),
  slot_count: slots.length,
  content_sections: listOf(contract.content_sections)
    .map(recordOf)
    .map((section) => {
      const isOwn = (slot: Slot) =>
        normalizeSectionId(slot.section) === normalizeSectionId(section.id);
      const own = slots.filter(isOwn);
      const counts: Record<string, number> = { bar: 0, half: 0, quarter: 0 };
      for (const { kind } of own) counts[kind] = (counts[kind] ?? 0) + 1;
      return {
        ...section,
        slot_start_index: slots.findIndex(isOwn),
        slot_count: own.length,
        counts,
      };
    }),
});
