import { createStore, type StoreApi } from 'zustand/vanilla';
import type { DraftRound } from '../../../common/films/rounds.ts';
import type { FilmPlayer } from '../../media/playing/film-player.ts';
import type { BoardChanges, BoardView } from '../changes.ts';
import { resetBoard } from '../edits/reset-board.ts';
import type { BoardSurroundings } from '../model/board-pieces.ts';
import { switchRoundWorkspace } from '../model/round-workspaces.ts';
import type { Build } from './build.ts';

/** The films that were made from the board, one of them in the monitor. */
export interface Rounds {
  /** Whether there is a monitor to see them in. */
  hasMonitor: StoreApi<boolean>;
  /** Shows its film, and the edits that made it; chosen again, it closes the monitor. */
  select(round: DraftRound): void;
  /** Takes it off the list; its film file stays. */
  remove(round: DraftRound): void;
  /** Takes back all that was changed since the shown round was made, or since the proposal. */
  reset(): void;
  /** Gives an older film the edits of its shown round, until the returned function is called. */
  follow(): () => void;
}

interface Parts {
  changes: BoardChanges;
  build: Build;
  monitor: FilmPlayer;
  surroundings: () => BoardSurroundings;
}

export const createRounds = ({ changes, build, monitor, surroundings }: Parts): Rounds => {
  const { film, view } = changes;
  const hasMonitor = createStore(() => true);

  const editsOf = (round: DraftRound) => {
    const { boardEdits, drafts, review } = film.getState();
    return switchRoundWorkspace(boardEdits, round, drafts, review);
  };

  const shownRound = (): DraftRound | undefined => {
    const { dockRound } = view.getState();
    return film.getState().drafts.find(({ moviePath }) => moviePath === dockRound);
  };

  const withoutChoice = (arranged: BoardView): BoardView => ({
    ...arranged,
    activeShot: null,
    replaceTarget: null,
    reserveOrder: [],
  });

  const adoptShownRound = (): void => {
    const { boardEdits } = film.getState();
    if (boardEdits.activeRoundPath && boardEdits.roundSlots) return;
    const shown = shownRound();
    if (shown) changes.edit(() => editsOf(shown), { undoable: false });
  };

  return {
    hasMonitor,

    select: (round) => {
      const { boardEdits } = film.getState();
      if (build.state.getState().status !== null || !round.moviePath) return;
      const isClosing = hasMonitor.getState() && round.moviePath === view.getState().dockRound;
      hasMonitor.setState(!isClosing, true);
      if (isClosing) return monitor.pause();
      const isActive = boardEdits.activeRoundPath === round.moviePath && boardEdits.roundSlots;
      if (!isActive && !round.mediaOnly) {
        monitor.pause();
        changes.edit(() => editsOf(round));
        changes.arrange(withoutChoice);
      }
      changes.arrange((arranged) =>
        arranged.dockRound === round.moviePath
          ? arranged
          : { ...arranged, dockRound: round.moviePath },
      );
    },

    remove: ({ moviePath }) => {
      changes.arrange((arranged) =>
        arranged.dockRound === moviePath ? { ...arranged, dockRound: null } : arranged,
      );
      changes.changeRounds((rounds) => rounds.filter((round) => round.moviePath !== moviePath));
    },

    reset: () => {
      const shown = shownRound();
      changes.edit(resetBoard(surroundings(), shown));
      if (!shown)
        changes.changeRounds((rounds) => {
          const last = rounds.at(-1);
          return last?.flags?.length ? rounds.with(-1, { ...last, flags: [] }) : rounds;
        });
      changes.arrange(withoutChoice);
    },

    follow: () => {
      adoptShownRound();
      const stops = [film.subscribe(adoptShownRound), view.subscribe(adoptShownRound)];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
};
