/*
 * Holds a reel's manifest and the selected slot in a store, and changes the manifest through a
 * history that can go back and forth. `replace` commits a new manifest and `step` takes one from
 * the history; both update the step counts along with it, so the state itself tells whether undo
 * or redo is possible.
 */
import { createStore } from 'zustand';
import type { ReelSlot } from '../../../common/bridge/pipeline.ts';
import {
  createReelBoardHistory,
  findSlot,
  normalizeReelManifest,
  type ReelManifest,
  replaceReelPrimary,
} from '../model/manifest.ts';

interface BoardState {
  manifest: ReelManifest;
  selectedId: number;
  /** Steps that can be taken back, and again. */
  done: number;
  undone: number;
}

const MOST_STEPS = 100;

/** A reel's choices as its user changes them; a new manifest is a new board. */
export const createReelBoard = (given: ReelManifest | null) => {
  const manifest = normalizeReelManifest(given);
  const history = createReelBoardHistory(manifest);
  const selectedId = Number(manifest.slots[0]?.slot_id) || 1;
  const state = createStore<BoardState>(() => ({ manifest, selectedId, done: 0, undone: 0 }));

  return {
    state,
    select: (slot: ReelSlot): void => state.setState({ selectedId: Number(slot.slot_id) }),
    replace: (slot: ReelSlot, candidateId: string): void => {
      const before = state.getState();
      const next = replaceReelPrimary(before.manifest, slot.slot_id ?? '', candidateId);
      // The same object back means that nothing changed, so no step is counted.
      if (next === before.manifest) return;
      const done = Math.min(MOST_STEPS, before.done + 1);
      state.setState({ manifest: history.commit(next), done, undone: 0 });
    },
    step: (way: 'undo' | 'redo'): void => {
      const { done, undone } = state.getState();
      if ((way === 'undo' ? done : undone) === 0) return;
      const by = way === 'undo' ? -1 : 1;
      // One count gives what the other takes: undo at 3 and 0 leaves 2 and 1.
      state.setState({ manifest: history[way](), done: done + by, undone: undone - by });
    },
  };
};

export type ReelBoardStore = ReturnType<typeof createReelBoard>;

/**
 * Falls back to the first slot when the selected id is not in the manifest; undefined if there are
 * no slots.
 */
export const currentSlot = ({ manifest, selectedId }: BoardState): ReelSlot | undefined =>
  findSlot(manifest, selectedId) ?? manifest.slots[0];
