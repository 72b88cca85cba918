export interface UndoSteps<State> {
  /** The last one is taken back first. */
  done: State[];
  undone: State[];
}

/** Steps that can be taken back. States are values: nobody changes one that was recorded. */
export interface UndoHistory<State> {
  /** Keeps the state as it was before a change; what was undone is gone then. */
  record(before: State): void;
  /** For a change that is older than the last steps, as its answer came late. */
  revise(change: (steps: UndoSteps<State>) => UndoSteps<State>): void;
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
    revise: (change) => {
      ({ done, undone } = change({ done, undone }));
      done = done.slice(-depth);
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
