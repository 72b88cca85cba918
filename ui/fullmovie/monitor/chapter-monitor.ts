import { createStore, type StoreApi } from 'zustand/vanilla';
import { desktopBridge } from '../../bridge.ts';
import { createMonitorPlace, type MonitorPlace } from '../../kit/monitor/monitor-place.ts';
import { allFilesOnline } from '../../media/files-online.ts';
import { createFilmPlayer, type FilmPlayer } from '../../media/playing/film-player.ts';
import type { ChapterMonitorEntry } from '../model/hand-over.ts';

export const DRIVE_AWAY = 'Connect the drive with the original files.';
const NO_PREVIEW = 'The preview could not be opened.';

interface State {
  selectedId: string | null;
  isOpen: boolean;
  error: string;
  isPreparing: boolean;
  /** Plays as soon as its film is there. */
  waitingId: string | null;
}

/** Plays one chapter at a time, and has the film of a chapter made that has none yet. */
export interface ChapterMonitor {
  state: StoreApi<State>;
  player: FilmPlayer;
  place: MonitorPlace;
  select(id: string | null): void;
  /** As a click on the chapter's tile: a second one closes the monitor. */
  toggle(id: string | null): void;
  close(): void;
  playOrPause(entry: ChapterMonitorEntry): Promise<void>;
  /** The film could not be loaded. */
  fail(entry: ChapterMonitorEntry): void;
}

export const createChapterMonitor = (): ChapterMonitor => {
  const player = createFilmPlayer();
  const state = createStore<State>(() => ({
    selectedId: null,
    isOpen: false,
    error: '',
    isPreparing: false,
    waitingId: null,
  }));
  const select = (selectedId: string | null): void => {
    if (selectedId !== state.getState().selectedId) state.setState({ selectedId, error: '' });
  };
  const close = (): void => {
    player.pause();
    state.setState({ isOpen: false, error: '' });
  };

  const prepare = async ({ id, onPreparePreview }: ChapterMonitorEntry): Promise<void> => {
    state.setState({ isPreparing: true, waitingId: id });
    const made = await onPreparePreview?.().catch(() => null);
    state.setState({ isPreparing: false });
    if (!made?.ok) state.setState({ waitingId: null, error: made?.error || NO_PREVIEW });
  };

  return {
    state,
    player,
    place: createMonitorPlace(),
    select,
    close,
    toggle: (id) => {
      const { isOpen, selectedId } = state.getState();
      if (isOpen && (id === null || id === selectedId)) return close();
      select(id ?? selectedId);
      state.setState({ isOpen: true, error: '' });
    },
    playOrPause: async (entry) => {
      const { sourceFiles = [], videoUrl, onPreparePreview } = entry;
      const check = desktopBridge()?.checkFilesExist;
      if (sourceFiles.length > 0 && !(await allFilesOnline(sourceFiles, check)))
        return state.setState({ error: DRIVE_AWAY });
      state.setState({ error: '' });
      if (!videoUrl && sourceFiles.length === 0 && onPreparePreview) return prepare(entry);
      player.toggle();
    },
    fail: ({ sourceFiles }) =>
      state.setState({ error: sourceFiles?.length ? DRIVE_AWAY : NO_PREVIEW }),
  };
};
