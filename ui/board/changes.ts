import { createStore, type StoreApi } from 'zustand/vanilla';
import type { BoardEdits } from '../../common/films/board-edits.ts';
import type { DraftRound } from '../../common/films/rounds.ts';
import { wantsFitting } from '../film/model/plan-signature.ts';
import type { FilmStore } from '../film/saving.ts';
import { createOncePerTask } from '../shared/once-per-task.ts';
import { createUndoHistory } from '../shared/undo-history.ts';
import type { Places } from './model/cluster-layout.ts';

/** What is arranged on the board beside the film itself; undone together with it. */
export interface BoardView {
  /** Where each section's cluster lies, by section id. */
  positions: Places;
  /** Sections that are shown as bars alone. */
  collapsed: string[];
  /** The shot that is chosen. */
  activeShot: string | null;
  /** The shot that the next clip replaces. */
  replaceTarget: string | null;
  /** The section whose reserves are open. */
  reservesOpen: string | null;
  reserveOrder: number[];
  /** The film path of the round in the monitor. */
  dockRound: string | null;
  roundOrder: string[];
}

const EMPTY_VIEW: BoardView = {
  positions: {},
  collapsed: [],
  activeShot: null,
  replaceTarget: null,
  reservesOpen: null,
  reserveOrder: [],
  dockRound: null,
  roundOrder: [],
};

/** All that one action may change. */
export interface BoardStep {
  boardEdits: BoardEdits;
  drafts: DraftRound[];
  view: BoardView;
  /** Songs or sections were others by then, and the cuts for them not there yet. */
  awaitsCuts: boolean;
}

interface ChangeOptions {
  /** False for corrections that the user did not ask for. */
  undoable?: boolean;
}

/** How the film is changed by hand: edits and rounds live in the film, the arrangement here. */
export interface BoardChanges {
  film: FilmStore;
  view: StoreApi<BoardView>;
  /** A change that answers the same object has changed nothing. */
  edit(change: (edits: BoardEdits) => BoardEdits, options?: ChangeOptions): void;
  changeRounds(change: (rounds: DraftRound[]) => DraftRound[], options?: ChangeOptions): void;
  arrange(change: (view: BoardView) => BoardView, options?: ChangeOptions): void;
  /**
   * Before what comes by itself, as a film that was waited for: it is a step of its own, also right
   * behind one that is done by hand. What it goes back to may have been changed for it since.
   */
  note(goBack?: (step: BoardStep) => BoardStep): void;
  /** Before the cuts that songs or sections want: what was done while they were awaited gets them. */
  noteCuts(withCuts: (edits: BoardEdits) => BoardEdits): void;
  undo(): void;
  redo(): void;
  /** For what nobody did on the board: it holds in all steps, and cannot be taken back. */
  amend(change: (step: BoardStep) => BoardStep): void;
  /** Another film is on the board: nothing of the last one can be brought back. */
  begin(view: Partial<BoardView>): void;
}

export const createBoardChanges = (film: FilmStore): BoardChanges => {
  const arrangement = createStore<BoardView>(() => EMPTY_VIEW);
  const history = createUndoHistory<BoardStep>();
  const isFirstInTask = createOncePerTask();

  const now = (): BoardStep => {
    const state = film.getState();
    const { boardEdits, drafts } = state;
    return {
      ...{ boardEdits, drafts, view: arrangement.getState() },
      awaitsCuts: wantsFitting(state),
    };
  };

  const changing =
    <Value>(read: () => Value, write: (next: Value) => void) =>
    (change: (value: Value) => Value, { undoable = true }: ChangeOptions = {}): void => {
      const value = read();
      const next = change(value);
      if (next === value) return;
      // All that one action changes is one step, so only the first change of a task is noted.
      if (undoable && isFirstInTask()) history.record(now());
      write(next);
    };

  const restore = (step: BoardStep | null): void => {
    if (!step) return;
    arrangement.setState(step.view, true);
    film.setState({ boardEdits: step.boardEdits, drafts: step.drafts });
  };

  const changeEdits = changing(
    () => film.getState().boardEdits,
    (boardEdits) => film.setState({ boardEdits }),
  );
  /** By hand an old round becomes one of today's music. */
  const byHand =
    (change: (edits: BoardEdits) => BoardEdits) =>
    (edits: BoardEdits): BoardEdits => {
      const next = change(edits);
      return next !== edits && next.beforeFitting ? { ...next, beforeFitting: undefined } : next;
    };

  return {
    film,
    view: arrangement,
    edit: (change, options) =>
      changeEdits(options?.undoable === false ? change : byHand(change), options),
    changeRounds: changing(
      () => film.getState().drafts,
      (drafts) => film.setState({ drafts }),
    ),
    arrange: changing(arrangement.getState, (next) => arrangement.setState(next, true)),
    note: (goBack = (step) => step) => history.record(goBack(now())),
    noteCuts: (withCuts) => {
      const isLater = ({ awaitsCuts }: BoardStep) => awaitsCuts;
      const fitted = (step: BoardStep): BoardStep => ({
        ...step,
        boardEdits: withCuts(step.boardEdits),
        awaitsCuts: false,
      });
      history.revise(({ done, undone }) => {
        const first = done.findLastIndex((step) => !isLater(step)) + 1;
        const since = done.slice(first);
        const before = { ...(since[0] ?? now()), awaitsCuts: false };
        return {
          done: [...done.slice(0, first), before, ...since.map(fitted)],
          undone: undone.filter(isLater).map(fitted),
        };
      });
    },
    undo: () => restore(history.undo(now())),
    redo: () => restore(history.redo(now())),
    amend: (change) => {
      history.amend(change);
      restore(change(now()));
    },
    begin: (fresh) => {
      history.clear();
      arrangement.setState({ ...EMPTY_VIEW, ...fresh }, true);
    },
  };
};
