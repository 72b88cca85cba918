import { createStore, type StoreApi } from 'zustand/vanilla';
import type { StorageSession } from '../../../common/films/board-edits.ts';
import type { Review } from '../../../common/films/review.ts';
import { desktopBridge } from '../../bridge.ts';
import { memoLast } from '../../shared/memo-last.ts';
import type { BoardChanges } from '../changes.ts';
import type { Clips } from '../clips.ts';
import type { BoardSurroundings } from '../model/board-pieces.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import type { SectionCluster } from '../model/section-clusters.ts';
import { storageClipId } from '../model/storage/clip.ts';
import { extractStorageClips, offerStorageClips } from '../model/storage/extract.ts';
import {
  mergeStorageClips,
  type StorageItem,
  type StorageItems,
  storageFiles,
  withStored,
} from '../model/storage/items.ts';
import { EMPTY_BROLL_SESSION } from '../model/storage/session.ts';
import { restoreStorageOrder, sectionsByPath } from '../model/storage/source-order.ts';
import { usedSpans } from '../model/storage/used-spans.ts';
import type { FilmPosition } from '../playback/film-position.ts';
import type { Monitor } from '../rounds/monitor.ts';
import type { StorageHost } from './storage-host.ts';

export interface StorageState {
  isOpen: boolean;
  /** The section whose clips are shown. */
  section: string | null;
  /** Chosen among whole files; which clips are chosen is kept with the film. */
  files: string[];
  /** Clips of other files are hidden: these were the last to be extracted. */
  onlyFiles: ReadonlySet<string> | null;
  showsUsed: boolean;
  isExtracting: boolean;
  message: string;
  /** What the lasso holds before it is let go. */
  lasso: ReadonlySet<string> | null;
  /** A clip to be brought into sight. */
  sought: { id: string; centred: boolean } | null;
}

const CLOSED: StorageState = {
  isOpen: false,
  section: null,
  files: [],
  onlyFiles: null,
  showsUsed: false,
  isExtracting: false,
  message: '',
  lasso: null,
  sought: null,
};

/** Storage as its panel shows it. */
export interface ShownStorage {
  /** The review offered its clips: nothing has to be extracted. */
  isReady: boolean;
  /** Clips are shown, and not the files that they come from. */
  hasClips: boolean;
  sections: { cluster: SectionCluster; count: number }[];
  current: SectionCluster | undefined;
  items: StorageItem[];
  selected: ReadonlySet<string>;
}

/** Every moment that is not in the film, to be looked through and taken from. */
export interface ClipStorage {
  state: StoreApi<StorageState>;
  /** Null while the panel is nowhere. */
  host: StoreApi<StorageHost | null>;
  shown(): ShownStorage;
  /** With paths it shows and chooses these files. */
  open(paths?: string[]): void;
  close(): void;
  showSection(id: string): void;
  /** Shows a clip that came here, in the section where it lies. */
  reveal(sectionId: string | undefined, options?: { centred?: boolean }): void;
  /** From the clips to their files, and back. */
  switchView(): void;
  showUsed(isShown: boolean): void;
  say(message: string): void;
  press(id: string, options: { isRange: boolean }): void;
  select(ids: Iterable<string>): void;
  hold(ids: ReadonlySet<string> | null): void;
  /** What goes along when a clip is dragged. */
  carried(id: string): string[];
  extract(): Promise<void>;
  /** Chooses the shot that the next clip replaces; false while Storage is closed. */
  mark(shot: FilmEntry): boolean;
  /** Puts a chosen clip in place of the marked shot; false when it cannot. */
  replace(): boolean;
  restoreOrder(): void;
}

const NO_MORE = 'No more clips available.';
const NONE_HERE = 'No clips selected here';

const isReadyWith = (review: Review | null, session: StorageSession): boolean =>
  Boolean(session.readyOptions) || Array.isArray(review?.storage_candidates);

const showsClips = (review: Review | null, session: StorageSession): boolean =>
  isReadyWith(review, session) ||
  session.view === 'clips' ||
  (session.view !== 'files' && session.batch.length > 0);

interface Parts {
  changes: BoardChanges;
  surroundings: () => BoardSurroundings;
  clips: Pick<Clips, 'insert'>;
  monitor: Pick<Monitor, 'pause'>;
  position: Pick<FilmPosition, 'seek'>;
}

export const createClipStorage = (parts: Parts): ClipStorage => {
  const { surroundings, clips, monitor, position } = parts;
  const { film, edit, arrange } = parts.changes;
  const state = createStore<StorageState>(() => CLOSED);
  const host = createStore<StorageHost | null>(() => null);
  /** Where a range begins. */
  let anchor: string | null = null;

  const session = () => film.getState().boardEdits.brollSession ?? EMPTY_BROLL_SESSION;
  const changeSession = (change: (session: StorageSession) => StorageSession) =>
    edit((edits) => {
      const before = edits.brollSession ?? EMPTY_BROLL_SESSION;
      const next = change(before);
      return next === before ? edits : { ...edits, brollSession: next };
    });
  const used = () => {
    const { boardEdits, drafts } = film.getState();
    return usedSpans(surroundings(), boardEdits, drafts);
  };

  const itemsOf = memoLast(
    (board: BoardSurroundings, _edits: unknown, _drafts: unknown, showsUsed: boolean) => {
      const stored = session();
      return showsClips(board.review, stored)
        ? mergeStorageClips(board, stored, used(), showsUsed)
        : storageFiles(board, stored, used());
    },
  );

  const show = memoLast(
    (
      board: BoardSurroundings,
      stored: StorageSession,
      all: StorageItems,
      { section, files, onlyFiles, showsUsed }: StorageState,
    ): ShownStorage => {
      const isReady = isReadyWith(board.review, stored);
      const hasClips = showsClips(board.review, stored);
      const clusters = board.clusters.filter(({ emptyByAssignment }) => !emptyByAssignment);
      const listed = (id: string) =>
        (all.get(id) ?? []).filter(({ file }) => !hasClips || (onlyFiles?.has(file.path) ?? true));
      const chosen = new Set(hasClips ? stored.picked.map(storageClipId) : files);
      const selected = new Set<string>();
      for (const own of chosen.size > 0 ? all.keys() : [])
        for (const { id, isFree } of listed(own)) if (isFree && chosen.has(id)) selected.add(id);
      const countOf = (id: string): number => {
        const own = listed(id);
        if (!hasClips) return own.filter((item) => selected.has(item.id)).length;
        return isReady ? own.filter(({ isFree }) => isFree).length : own.length;
      };
      const current = clusters.find(({ id }) => id === section) ?? clusters[0];
      return {
        ...{ isReady, hasClips, current, selected },
        sections: clusters.map((cluster) => ({ cluster, count: countOf(cluster.id) })),
        items: listed(current?.id ?? '').filter(({ isFree }) => isFree || showsUsed),
      };
    },
  );

  const shown = (): ShownStorage => {
    const board = surroundings();
    const { boardEdits, drafts } = film.getState();
    const now = state.getState();
    const showsUsed = now.showsUsed && !isReadyWith(board.review, session());
    return show(board, session(), itemsOf(board, boardEdits, drafts, showsUsed), now);
  };

  const leave = (next: Partial<StorageState>) => {
    anchor = null;
    state.setState({ onlyFiles: null, lasso: null, sought: null, message: '', ...next });
  };

  const select = (ids: Iterable<string>): void => {
    const chosen = new Set(ids);
    if (!shown().hasClips) {
      state.setState({ files: [...chosen] });
      return;
    }
    changeSession((stored) => {
      const picked = stored.batch.filter((clip) => chosen.has(storageClipId(clip)));
      const isSame =
        picked.length === stored.picked.length &&
        stored.picked.every((clip) => chosen.has(storageClipId(clip)));
      return isSame ? stored : { ...stored, picked };
    });
  };

  const open = (paths: string[] = []): void => {
    const { isOpen } = state.getState();
    if (!isOpen) monitor.pause();
    const home = sectionsByPath(surroundings().clusters).get(paths[0] ?? '') ?? null;
    if (isOpen) state.setState({ files: paths });
    else leave({ isOpen: true, section: home, files: paths });
  };

  const setView = (view: StorageSession['view']) =>
    changeSession((stored) => (stored.view === view ? stored : { ...stored, view }));

  return {
    state,
    host,
    shown,
    open,
    close: () => {
      anchor = null;
      state.setState(CLOSED);
      arrange((view) => (view.replaceTarget ? { ...view, replaceTarget: null } : view), {
        undoable: false,
      });
    },
    showSection: (section) => leave({ section }),
    reveal: (sectionId, { centred = true } = {}) => {
      if (!state.getState().isOpen) open();
      leave({ section: sectionId ?? null });
      if (!shown().hasClips) setView('clips');
      const { items, selected } = shown();
      const first = items.find(({ id }) => selected.has(id));
      anchor = first?.id ?? null;
      if (first) state.setState({ sought: { id: first.id, centred } });
    },
    switchView: () => {
      const { hasClips, current } = shown();
      const isEmpty = !session().batch.some(({ sectionId }) => sectionId === current?.id);
      if (!hasClips && isEmpty) return state.setState({ message: NONE_HERE });
      leave({});
      setView(hasClips ? 'files' : 'clips');
    },
    showUsed: (showsUsed) => {
      anchor = null;
      state.setState({ showsUsed, lasso: null, sought: null });
    },
    say: (message) => state.setState({ message }),

    press: (id, { isRange }) => {
      const { items, selected } = shown();
      const item = items.find((other) => other.id === id);
      if (!item?.isFree)
        return state.setState({ message: item?.usedIn ? 'Already in the film' : NO_MORE });
      state.setState({ message: '' });
      const from = items.findIndex((other) => other.id === anchor);
      if (!isRange || from < 0) anchor = id;
      if (!isRange) return select(selected.size === 1 && selected.has(id) ? [] : [id]);
      const [start, end] = [from < 0 ? items.indexOf(item) : from, items.indexOf(item)];
      const range = items.slice(Math.min(start, end), Math.max(start, end) + 1);
      select([...selected, ...range.flatMap((other) => (other.isFree ? other.id : []))]);
    },
    select: (ids) => {
      anchor = null;
      state.setState({ lasso: null, message: '' });
      select(ids);
    },
    hold: (lasso) => state.setState({ lasso }),
    carried: (id) => {
      const { selected } = shown();
      return selected.has(id) ? [...selected] : [id];
    },

    extract: async () => {
      if (state.getState().isExtracting) return;
      const paths = [...shown().selected];
      if (paths.length === 0) return state.setState({ message: NONE_HERE });
      state.setState({ isExtracting: true, message: '' });
      try {
        const chosen = [...surroundings().files.values()].filter(({ path }) =>
          paths.includes(path),
        );
        const measured = await Promise.all(
          chosen.map(async (file) => {
            const known = file.duration || (await desktopBridge()?.getVideoDuration(file.path));
            return { ...file, duration: known ?? undefined };
          }),
        );
        if (!state.getState().isOpen) return;
        const { review, clusters } = surroundings();
        const taken = withStored(used(), session().batch);
        const homes = sectionsByPath(clusters);
        const found = measured.flatMap((file) =>
          extractStorageClips(file, review, taken).map((clip) => ({
            ...clip,
            sectionId: homes.get(clip.file),
          })),
        );
        const isKnown = session().batch.some(({ file }) => paths.includes(file));
        if (found.length === 0 && !isKnown) return state.setState({ message: NO_MORE });
        leave({ onlyFiles: new Set(paths) });
        changeSession((stored) => ({
          ...offerStorageClips(stored, found, paths),
          picked: [],
          view: 'clips',
        }));
      } catch {
        if (state.getState().isOpen) state.setState({ message: "Couldn't prepare these clips." });
      } finally {
        state.setState({ isExtracting: false });
      }
    },

    mark: (shot) => {
      if (!state.getState().isOpen) return false;
      arrange((view) => ({ ...view, replaceTarget: shot.name }), { undoable: false });
      position.seek(shot);
      return true;
    },

    replace: () => {
      const [clip] = shown().selected;
      if (clip === undefined) return true;
      const result = clips.insert(clip);
      if (result === 'replaced') return true;
      state.setState({
        message:
          result === 'unmarked'
            ? 'Click a shot in the film first'
            : 'That clip cannot replace the marked shot',
      });
      return false;
    },

    restoreOrder: () => {
      leave({});
      const { files, clusters } = surroundings();
      changeSession((stored) => restoreStorageOrder(stored, files, clusters));
    },
  };
};
