/*
 * Brings lengths in beats and the various spellings of rows and slots down to one set of slot
 * kinds, and makes up a row of kinds where the music gives none.
 */
import type { BoardRow } from '../../../common/films/review.ts';
import { SLOT_BEATS } from '../../../common/films/slot-beats.ts';
import type { ContractSlot, SlotKind } from '../../../common/films/song-contract.ts';

/** The kinds that no other kind stands for. */
const LONG_KINDS: readonly SlotKind[] = ['1.25_bars', '1.5_bars', '2_bars'];

export const slotKindForBeats = (beats: number): SlotKind => {
  // The long kinds need an exact match; other lengths fall to the kind below, so 3 beats make a
  // half.
  const long = LONG_KINDS.find((kind) => SLOT_BEATS[kind] === beats);
  if (long) return long;
  if (beats >= 4) return 'full';
  return beats >= 2 ? 'half' : 'quarter';
};

type Kinded = Pick<BoardRow, 'slot_kind' | 'slotKind' | 'kind' | 'weight'> | ContractSlot;

/** Whatever a row or a slot calls its kind. */
export const slotKindOf = (kinded: Kinded): SlotKind => {
  const { slot_kind, slotKind, kind, weight }: Partial<BoardRow> = kinded;
  const word = String(slot_kind ?? slotKind ?? kind ?? weight ?? 'half').toLowerCase();
  // Must come before the test for "bar" below, which would turn "2_bars" into a full.
  const long = LONG_KINDS.find((known) => known === word);
  if (long) return long;
  if (word.includes('quarter') || word === '¼' || word === '0.25') return 'quarter';
  return word.includes('full') || word.includes('bar') || word === '1' ? 'full' : 'half';
};

const USUAL_PATTERN: readonly SlotKind[] = ['full', 'half', 'half', 'quarter', 'quarter', 'half'];
const SHORTEST_SECTION = 3;
const USUAL_SLOT_SECONDS = 3.2;

/** For a section whose music says nothing about its cuts. */
export const defaultSlotPattern = (seconds: number): SlotKind[] => {
  // Ten seconds give 3 slots (10 / 3.2 is 3.125): full, half, half. One second counts as three and
  // gives one slot.
  const count = Math.max(1, Math.round(Math.max(SHORTEST_SECTION, seconds) / USUAL_SLOT_SECONDS));
  return Array.from(
    { length: count },
    (_, index) => USUAL_PATTERN[index % USUAL_PATTERN.length] as SlotKind,
  );
};
