/** Steps that can be taken back. States are values: nobody changes one that was recorded. */
export interface UndoHistory<State> {
  /** Keeps the state as it was before a change; what was undone is gone then. */
  record(before: State): void;
  /**
   * The same for a change that is older than the last steps, as its answer came late: these get it
   * too, and are taken back before it.
   */
  recordBelow(
    before: State,
    steps: { areAbove: (state: State) => boolean; change: (state: State) => State },
  ): void;
  /** Null when there is nothing to take back. */
  undo(current: State): State | null;
  redo(current: State): State | null;
  /** For what is no step of its own and holds in all of them. */
  amend(change: (state: State) => State): void;
  clear(): void;
  canUndo(): boolean;
  canRedo(): boolean;
}

export const createUndoHistory = <State>(depth = 100): UndoHistory<State> => {
  let done: State[] = [];
  let undone: State[] = [];

  const push = (steps: State[], state: State): State[] => [...steps, state].slice(-depth);

  return {
    record: (before) => {
      done = push(done, before);
      undone = [];
    },
    recordBelow: (before, { areAbove, change }) => {
      const first = done.findLastIndex((state) => !areAbove(state)) + 1;
      const above = done.slice(first);
      done = [...done.slice(0, first), above[0] ?? before, ...above.map(change)].slice(-depth);
      undone = undone.filter(areAbove).map(change);
    },
    undo: (current) => {
      const [last] = done.splice(-1);
      if (last === undefined) return null;
      undone = push(undone, current);
      return last;
    },
    redo: (current) => {
      const [last] = undone.splice(-1);
      if (last === undefined) return null;
      done = push(done, current);
      return last;
    },
    amend: (change) => {
      done = done.map(change);
      undone = undone.map(change);
    },
    clear: () => {
      done = [];
      undone = [];
    },
    canUndo: () => done.length > 0,
    canRedo: () => undone.length > 0,
  };
};
