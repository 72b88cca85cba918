import { createStore, type StoreApi } from 'zustand/vanilla';
import type { SourceFile } from '../../../common/media/source.ts';
import { desktopBridge } from '../../bridge.ts';
import { createMonitorPlace, type MonitorPlace } from '../../kit/monitor/monitor-place.ts';
import { allFilesOnline } from '../../media/files-online.ts';
import { createFilmPlayer, type FilmPlayer } from '../../media/playing/film-player.ts';
import { whileAway } from '../../media/while-away.ts';
import { createRuns } from '../../shared/latest-run.ts';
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
  /** Another one once a film can be loaded that could not. */
  loading: number;
}

/** Plays one chapter at a time, and has the film of a chapter made that has none yet. */
export interface ChapterMonitor {
  state: StoreApi<State>;
  player: FilmPlayer;
  place: MonitorPlace;
  select(id: string | null): void;
  /** A film that is there now: nobody who watches another is torn out of it. */
  offer(id: string): void;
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
    loading: 0,
  }));
  const runs = createRuns();
  /** Whoever turns away from a chapter does not wait for its film any more. */
  const turn = (news: Partial<State>): void => {
    runs.drop();
    state.setState({ error: '', waitingId: null, ...news });
  };
  const select = (selectedId: string | null): void => {
    if (selectedId === state.getState().selectedId) return;
    turn({ selectedId });
    // A chapter whose film is still to be made plays nothing that would tell its own time.
    player.report({ current: 0, duration: 0, playing: false });
  };
  const close = (): void => {
    player.pause();
    turn({ isOpen: false });
  };

  const missDrive = (files: SourceFile[]): void => {
    state.setState({ error: DRIVE_AWAY });
    const { selectedId } = state.getState();
    whileAway({
      of: state,
      files,
      isTold: () => {
        const now = state.getState();
        return now.error === DRIVE_AWAY && now.selectedId === selectedId;
      },
      takeBack: () => state.setState(({ loading }) => ({ error: '', loading: loading + 1 })),
    });
  };

  const prepare = async ({ id, onPreparePreview }: ChapterMonitorEntry): Promise<void> => {
    state.setState({ isPreparing: true, waitingId: id });
    const made = await onPreparePreview?.().catch(() => null);
    state.setState({ isPreparing: false });
    if (!made?.ok && state.getState().waitingId === id)
      state.setState({ waitingId: null, error: made?.error || NO_PREVIEW });
  };

  return {
    state,
    player,
    place: createMonitorPlace(),
    select,
    offer: (id) => {
      if (!player.playback.getState().playing) select(id);
    },
    close,
    toggle: (id) => {
      const { isOpen, selectedId } = state.getState();
      if (isOpen && (id === null || id === selectedId)) return close();
      select(id ?? selectedId);
      state.setState({ isOpen: true, error: '' });
    },
    playOrPause: async (entry) => {
      const { sourceFiles = [], videoUrl, onPreparePreview } = entry;
      const still = runs.begin();
      if (player.playback.getState().playing) return player.pause();
      const check = desktopBridge()?.checkFilesExist;
      const isOnline = sourceFiles.length === 0 || (await allFilesOnline(sourceFiles, check));
      // A drive that wakes up takes its time: another click, or another chapter, counts alone.
      if (!still()) return;
      if (!isOnline) return missDrive(sourceFiles);
      const { error, loading } = state.getState();
      // A film that could not be loaded plays once it can be, or says so again.
      if (error && videoUrl)
        return state.setState({ error: '', waitingId: entry.id, loading: loading + 1 });
      state.setState({ error: '' });
      if (!videoUrl && sourceFiles.length === 0 && onPreparePreview) return prepare(entry);
      // Its recordings are looked at before they are shown.
      if (!player.toggle() && videoUrl) state.setState({ waitingId: entry.id });
    },
    fail: ({ sourceFiles = [] }) =>
      sourceFiles.length > 0 ? missDrive(sourceFiles) : state.setState({ error: NO_PREVIEW }),
  };
};
