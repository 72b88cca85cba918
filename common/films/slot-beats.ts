import type { SlotKind } from './song-contract.ts';

/** How long a shot of each kind is, in beats of its song. */
export const SLOT_BEATS: Readonly<Record<SlotKind, number>> = {
  quarter: 1,
  half: 2,
  full: 4,
  bar: 4,
  '1.25_bars': 5,
  '1.5_bars': 6,
  '2_bars': 8,
};
