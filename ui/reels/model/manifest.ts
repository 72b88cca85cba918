/*
 * Reads a reel's manifest, swaps the shot of a slot with one of its reserves, and keeps states for
 * undo and redo. Changed manifests and the states handed out are deep copies, so a caller can
 * alter them without touching their origin.
 */
import type { ReelSlot } from '../../../common/bridge/pipeline.ts';
import { createUndoHistory } from '../../shared/undo-history.ts';

/** The choices behind a template's reel: for each of its slots the shot in use and others. */

export interface ReelManifest {
  slots: ReelSlot[];
}

const MOST_RESERVES = 10;

/** Nobody else changes it, and it holds what a file could. */
const copy = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value));

export const normalizeReelManifest = (
  manifest: { slots?: unknown } | null | undefined = {},
): ReelManifest => {
  const slots: Partial<ReelSlot>[] = Array.isArray(manifest?.slots) ? copy(manifest.slots) : [];
  return {
    slots: slots.map((slot) => ({
      ...slot,
      reserves: (slot.reserves ?? []).slice(0, MOST_RESERVES),
    })),
  };
};

/**
 * States have to survive JSON: fields that are undefined get lost, and undefined itself throws.
 */
export const createReelBoardHistory = <State>(initial: State) => {
  const steps = createUndoHistory<State>();
  let current = copy(initial);
  const show = (state: State | null): State => {
    // Null means that there is no step that way, and the current state stays.
    current = state ?? current;
    return copy(current);
  };
  return {
    current: () => show(null),
    commit: (next: State): State => {
      // Records the state being left, so it has to come before show moves current on.
      steps.record(current);
      return show(copy(next));
    },
    undo: () => show(steps.undo(current)),
    redo: () => show(steps.redo(current)),
  };
};

/**
 * Compares as numbers, so "7" finds 7; an id that is no number becomes NaN and finds nothing.
 */
export const findSlot = ({ slots }: ReelManifest, slotId: unknown): ReelSlot | undefined =>
  slots.find(({ slot_id }) => Number(slot_id) === Number(slotId));

/** The two change places; the same manifest when they cannot. */
export const replaceReelPrimary = (
  manifest: ReelManifest,
  slotId: number | string,
  candidateId: string,
): ReelManifest => {
  const slot = findSlot(manifest, slotId);
  const { primary, reserves = [] } = slot ?? {};
  const place = reserves.findIndex(({ candidate_id }) => candidate_id === candidateId);
  // An unknown candidate has place -1, which gives undefined here and ends at the next check.
  const reserve = reserves[place];
  if (!primary?.candidate_id || !reserve?.candidate_id) return manifest;
  if (primary.candidate_id === reserve.candidate_id) return manifest;
  // The old shot takes the reserve's place: with p in use, choosing r3 turns r1, r2, r3 into r1,
  // r2, p.
  const others = reserves.with(place, primary).slice(0, MOST_RESERVES);
  const changed = { ...slot, primary: reserve, reserves: others };
  return copy({ ...manifest, slots: manifest.slots.map((old) => (old === slot ? changed : old)) });
};
