import { createUndoHistory } from '../ui/shared/undo-history.ts';
import type { EditChange } from './model/clip-edits.ts';
import type { StudioEdit } from './model/edit.ts';
import type { StudioStore } from './state.ts';

/** The user's changes of the film, each of which can be taken back. */
export interface Editing {
  /** Changes that follow each other closely under one key are taken back together. */
  edit(change: EditChange, key?: string): void;
  /** For a drag: each change counts from the film as it is now, and all are taken back together. */
  begin(): (change: EditChange) => void;
  undo(): void;
  redo(): void;
  /** For what is no step of its own, and holds in all of them. */
  amend(change: EditChange): void;
}

const TOGETHER_MS = 900;

export const createEditing = (state: StudioStore): Editing => {
  const history = createUndoHistory<StudioEdit>(100);
  let lastKey: string | null = null;
  let lastAt = 0;

  const show = (edit: StudioEdit) =>
    state.setState({ edit, canUndo: history.canUndo(), canRedo: history.canRedo() });

  const travel = (step: 'undo' | 'redo') => {
    const { edit } = state.getState();
    const found = edit && history[step](edit);
    if (!found) return;
    lastKey = null;
    show(found);
  };

  return {
    edit: (change, key) => {
      const { edit } = state.getState();
      const changed = edit && change(edit);
      if (!changed || changed === edit) return;
      const now = performance.now();
      if (!key || key !== lastKey || now - lastAt >= TOGETHER_MS) history.record(edit);
      lastKey = key ?? null;
      lastAt = now;
      show(changed);
    },
    begin: () => {
      const before = state.getState().edit;
      let shown = before;
      let isRecorded = false;
      return (change) => {
        // Taken back or changed otherwise meanwhile: the drag has nothing left to move.
        if (!before || state.getState().edit !== shown) return;
        const changed = change(before);
        if (changed === shown) return;
        if (!isRecorded) history.record(before);
        isRecorded = true;
        lastKey = null;
        shown = changed;
        show(changed);
      };
    },
    undo: () => travel('undo'),
    redo: () => travel('redo'),
    amend: (change) => {
      const { edit } = state.getState();
      history.amend(change);
      if (edit) state.setState({ edit: change(edit) });
    },
  };
};
