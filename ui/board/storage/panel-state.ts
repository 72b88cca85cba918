import { createStore, type StoreApi } from 'zustand/vanilla';
import type { BoardEdits, StorageSession } from '../../../common/films/board-edits.ts';
import { memoLast } from '../../shared/memo-last.ts';
import type { BoardChanges } from '../changes.ts';
import type { BoardSurroundings } from '../model/board-pieces.ts';
import { documentaryItemNamed } from '../model/shown-documentary.ts';
import { createFilmEdits } from '../model/storage/chosen.ts';
import { EMPTY_BROLL_SESSION } from '../model/storage/session.ts';
import {
  type ShownStorage,
  type StorageLook,
  showStorage,
  stockStorage,
} from '../model/storage/shown.ts';
import { type UsedSpans, usedSpans } from '../model/storage/used-spans.ts';

export interface StorageState {
  isOpen: boolean;
  look: StorageLook;
  /** Where a range of chosen items begins. */
  anchor: string | null;
  /** What the lasso holds before it is let go. */
  lasso: ReadonlySet<string> | null;
  /** A clip to be brought into sight. */
  sought: { id: string; centred: boolean } | null;
  isExtracting: boolean;
  message: string;
}

const CLOSED: StorageState = {
  isOpen: false,
  look: { section: null, files: [], onlyFiles: null, showsUsed: false },
  anchor: null,
  lasso: null,
  sought: null,
  isExtracting: false,
  message: '',
};

const NOTHING: UsedSpans = new Map();

/** What Storage shows and holds; everything that is done there reads and changes it here. */
export interface StoragePanelState {
  state: StoreApi<StorageState>;
  shown(): ShownStorage;
  session(): StorageSession;
  /** What the board takes of the footage. */
  used(): UsedSpans;
  change(change: (session: StorageSession) => StorageSession): void;
  /** Shows something else: what was said, sought or begun before holds no more. */
  turnTo(look: Partial<StorageLook>): void;
  say(message: string): void;
  close(): void;
}

export const createStoragePanelState = (
  { film, view, edit }: Pick<BoardChanges, 'film' | 'view' | 'edit'>,
  surroundings: () => BoardSurroundings,
): StoragePanelState => {
  const state = createStore<StorageState>(() => CLOSED);
  const session = () => film.getState().boardEdits.brollSession ?? EMPTY_BROLL_SESSION;
  const editsOf = createFilmEdits();
  const usedOf = memoLast(usedSpans);
  const used = () => {
    // What goes into the documentary is a copy.
    if (documentaryItemNamed(view.getState().replaceTarget) !== null) return NOTHING;
    const { boardEdits, drafts } = film.getState();
    return usedOf(surroundings(), editsOf(boardEdits), drafts);
  };
  const stockOf = memoLast((board: BoardSurroundings, _edits: BoardEdits, spans: UsedSpans) =>
    stockStorage(board, session(), spans),
  );
  const show = memoLast(showStorage);
  return {
    ...{ state, session, used },
    shown: () => {
      const stock = stockOf(surroundings(), editsOf(film.getState().boardEdits), used());
      return show(stock, session().picked, state.getState().look);
    },
    change: (change) =>
      edit((edits) => {
        const before = edits.brollSession ?? EMPTY_BROLL_SESSION;
        const next = change(before);
        return next === before ? edits : { ...edits, brollSession: next };
      }),
    turnTo: (next) =>
      state.setState(({ look }) => ({
        ...{ anchor: null, lasso: null, sought: null, message: '' },
        look: { ...look, onlyFiles: null, ...next },
      })),
    say: (message) => state.setState({ message }),
    close: () => state.setState(CLOSED),
  };
};
