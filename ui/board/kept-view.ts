import type { FlowState, StoredFlow } from '../../common/films/flow.ts';
import { deepEqual } from '../shared/deep-equal.ts';
import { createSaveTimer } from '../shared/save-timer.ts';
import { parseStored } from '../shared/stored-json.ts';
import type { BoardCamera } from './canvas/camera.ts';
import type { BoardChanges, BoardView } from './changes.ts';
import { type Camera, isCamera } from './model/camera.ts';
import { hasPlaces, keepInRows, overviewLayout, type Places } from './model/cluster-layout.ts';
import { MONITOR_PLACE_KEY } from './rounds/kept-monitor-place.ts';
import { clusterSizes, type ShownFilmStore } from './shown-film.ts';

/** What the signed-in account has on the disk; it takes nothing once somebody else is signed in. */
export interface BoardDisk {
  getItem(key: string): string | null;
  /** Does not hold up the page. */
  writeItem(key: string, value: string): Promise<void>;
}

/** As the board was left, for each film apart. */
interface StoredView {
  positions: Places;
  collapsed: string[];
  /** Null if nobody moved it since the board was fitted. */
  camera: Camera | null;
  reservesOpen: string | null;
}

const ROUND_ORDER_KEY = 'tovix.veloran.roundOrder.v1';
const viewKey = (board: string) => `tovix.veloran.boardView.v3:${board}`;
const shownRoundKey = (board: string) => `tovix.veloran.dockRound.v2:${board}`;

/** Null while there is nothing on the board. */
const boardOf = ({ review, cloudJobId }: Pick<StoredFlow, 'review' | 'cloudJobId'>) =>
  review ? (cloudJobId ?? 'active') : null;

/** What a film's board reads as soon as it is there. */
export const keysOfBoard = (film: Pick<StoredFlow, 'review' | 'cloudJobId'>): string[] => {
  const board = boardOf(film);
  const ofView = board === null ? [] : [ROUND_ORDER_KEY, viewKey(board), shownRoundKey(board)];
  return [MONITOR_PLACE_KEY, ...ofView];
};

/** The one that the edits belong to, else the one that was shown last. */
const shownRound = (
  { boardEdits, drafts }: FlowState,
  stored: string | null | undefined,
): string | null => {
  const paths = drafts.map(({ moviePath }) => moviePath);
  const { activeRoundPath: active } = boardEdits;
  if (active && paths.includes(active)) return active;
  if (stored === null || (stored && paths.includes(stored))) return stored;
  // Edits of no round would be lost to those of the last one.
  return active === '' ? null : (paths.at(-1) ?? null);
};

interface Parts {
  changes: BoardChanges;
  camera: BoardCamera;
  disk: BoardDisk;
  shown: Pick<ShownFilmStore, 'getState'>;
}

/** Brings back how each film's board was left, and keeps it until the returned function is called. */
export const followView = ({ changes, camera, disk, shown }: Parts): (() => void) => {
  const { film, view } = changes;
  let board: string | null = null;

  const read = <Value>(key: string): Value | null | undefined => {
    const text = disk.getItem(key);
    return text === null ? undefined : parseStored<Value>(text);
  };

  // The disk tells the user what fails; only the arrangement is lost.
  const write = (key: string, value: unknown): void =>
    void disk.writeItem(key, JSON.stringify(value)).catch(() => {});

  const writeView = (): void => {
    if (!timer.isWaiting() || board === null) return;
    timer.noteWrite();
    const { positions, collapsed, reservesOpen } = view.getState();
    const stored: StoredView = {
      positions,
      collapsed,
      camera: camera.chosen(),
      reservesOpen,
    };
    write(viewKey(board), stored);
  };

  const timer = createSaveTimer(writeView);

  const restore = (): void => {
    const state = film.getState();
    board = boardOf(state);
    if (board === null) return;
    const order = read<string[]>(ROUND_ORDER_KEY);
    const stored = read<Partial<StoredView>>(viewKey(board));
    const ids = state.sections.map(({ id }) => id);
    const arranged: Partial<BoardView> = hasPlaces(stored?.positions)
      ? {
          positions: stored.positions,
          collapsed: Array.isArray(stored.collapsed) ? stored.collapsed : [],
          reservesOpen: stored.reservesOpen ?? null,
        }
      : {
          positions: overviewLayout(shown.getState().clusters.map(({ id }) => id)),
          collapsed: ids,
        };
    changes.begin({
      ...arranged,
      dockRound: shownRound(state, read<string>(shownRoundKey(board))),
      roundOrder: Array.isArray(order) ? order : [],
    });
    if (hasPlaces(stored?.positions) && isCamera(stored.camera)) camera.look(stored.camera);
    else camera.fit();
  };

  restore();
  let sizes = clusterSizes(shown.getState());
  /** A taller section would cover the ones below it. */
  const makeRoom = (): void => {
    const before = sizes;
    sizes = clusterSizes(shown.getState());
    if (deepEqual(sizes, before)) return;
    const arrange = (arranged: BoardView): BoardView => {
      const positions = keepInRows(arranged, before, sizes);
      return positions === arranged.positions ? arranged : { ...arranged, positions };
    };
    changes.arrange(arrange, { undoable: false });
  };
  const stops = [
    film.subscribe((state, { review, boardEdits, sections }) => {
      if (boardOf(state) !== board) {
        writeView();
        restore();
        sizes = clusterSizes(shown.getState());
      } else if (
        state.boardEdits !== boardEdits ||
        state.sections !== sections ||
        state.review !== review
      )
        makeRoom();
    }),
    camera.state.subscribe(timer.change),
    view.subscribe((now, before) => {
      if (
        now.positions !== before.positions ||
        now.collapsed !== before.collapsed ||
        now.reservesOpen !== before.reservesOpen
      )
        timer.change();
      if (board && now.dockRound !== before.dockRound) write(shownRoundKey(board), now.dockRound);
      if (now.roundOrder !== before.roundOrder) write(ROUND_ORDER_KEY, now.roundOrder);
    }),
  ];
  return () => {
    for (const stop of stops) stop();
    writeView();
  };
};
