import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FootageFile } from '../../../../common/films/footage.ts';
import type { ProjectRecord } from '../../../../common/projects/highlights-project.ts';
import { desktopBridge } from '../../../bridge.ts';
import { isAudioFile } from '../../../documentary/recorders/audio-files.ts';
import { isVideoFile } from '../../../media/file-kinds.ts';
import { watchOfflineFiles } from '../../../media/offline-files.ts';
import { baseName } from '../../../shared/base-name.ts';
import { deepEqual } from '../../../shared/deep-equal.ts';
import { mapSame, withChanges } from '../../../shared/keep-identity.ts';
import { listenToKeys } from '../../../shared/keyboard.ts';
import { createRuns, type StillCurrent } from '../../../shared/latest-run.ts';
import { createUndoHistory } from '../../../shared/undo-history.ts';
import { undoRedoShortcut } from '../../../shared/undo-redo-shortcut.ts';
import type { Highlights } from '../../flow/highlights.ts';
import { readDurations } from '../durations.ts';
import { folderVideos, noVideosIn } from '../folder-videos.ts';

const FOOTAGE_LIMIT_SECONDS = 4 * 60 * 60;
export const FOOTAGE_LIMIT_TEXT = 'You can upload up to 4 hours of footage.';
/** Sums of measured lengths miss a whole number by a hair. */
const LIMIT_SLACK_SECONDS = 0.01;
const FLASH_MS = 900;

export interface FootageStepState {
  /** Blocked: there would be more footage than a film can have. */
  status: 'idle' | 'checking' | 'blocked';
  /** How many of the files that are checked have been read. */
  progress: { read: number; total: number } | null;
  isListOpen: boolean;
  /** What the drop zone says of the last drop; each has another number. */
  flash: { kind: 'duplicate' | 'recognized'; number: number } | null;
  /** Why nothing of the last files came in. */
  notice: string;
  /** Files whose drive is away. */
  offline: ReadonlySet<string>;
  /** The last files that came in, and the saved projects that have some of them. */
  imported: { paths: string[]; projects: ProjectRecord[] };
}

/** One showing of the Footage step. */
export interface FootageStep {
  state: StoreApi<FootageStepState>;
  browse(): Promise<void>;
  add(paths: string[]): Promise<void>;
  remove(path: string): void;
  showList(isOpen: boolean): void;
  /** Gives up what is being checked. */
  cancel(): void;
  goOn(): Promise<void>;
  open(): () => void;
  /** Hears the window's keys and drags, while the step is on screen. */
  listen(page: HTMLElement | null): () => void;
}

/** Files can be dropped only on what takes them: that changes the cursor once more. */
const refuseFiles = ({ dataTransfer }: DragEvent): void => {
  if (dataTransfer?.types.includes('Files')) dataTransfer.dropEffect = 'none';
};

const isTooMuch = (files: FootageFile[]): boolean =>
  files.reduce((sum, { duration = 0 }) => sum + duration, 0) >
  FOOTAGE_LIMIT_SECONDS + LIMIT_SLACK_SECONDS;

/** A path that is neither a video nor a recording is taken for a folder. */
const collectVideos = async (paths: string[], still: StillCurrent): Promise<string[]> => {
  const folders = paths.filter((path) => !isVideoFile(path) && !isAudioFile(path));
  const below = await Promise.all(folders.map((folder) => folderVideos(folder, still)));
  return [...paths, ...below.flat()].filter(isVideoFile);
};

/** Adds the files that the list does not have, each once. */
const withFiles = (files: FootageFile[], added: FootageFile[]): FootageFile[] => {
  const known = new Set(files.map(({ path }) => path));
  const fresh = added.filter(({ path }) => !known.has(path) && known.add(path));
  return [...files, ...fresh];
};

type Parts = Pick<Highlights, 'film' | 'footage' | 'projects' | 'steps'> & {
  /** Takes sound recordings that come with the footage. */
  onRecordings?: (paths: string[]) => void;
};

export const createFootageStep = (parts: Parts): FootageStep => {
  const { film, footage, projects, steps, onRecordings } = parts;
  const state = createStore<FootageStepState>(() => ({
    status: 'idle',
    progress: null,
    isListOpen: false,
    flash: null,
    notice: '',
    offline: new Set(),
    imported: { paths: [], projects: [] },
  }));
  const history = createUndoHistory<FootageFile[]>();
  const runs = createRuns();
  const warmed = new Set<string>();
  let flashes = 0;
  let isLeft = false;

  const files = () => film.getState().files;
  const isChecking = () => state.getState().status === 'checking';

  const change = (next: FootageFile[]) => {
    if (deepEqual(next, files())) return;
    history.record(files());
    footage.changeFiles(next);
  };

  const flash = (kind: 'duplicate' | 'recognized') => {
    flashes += 1;
    const own = { kind, number: flashes };
    state.setState({ flash: own });
    setTimeout(() => {
      if (state.getState().flash === own) state.setState({ flash: null });
    }, FLASH_MS);
  };

  /**
   * The list with the new files, now that all lengths are known; null when that is more than a film
   * can have, or when the check was given up.
   */
  const check = async (
    still: StillCurrent,
    added: FootageFile[] = [],
  ): Promise<FootageFile[] | null> => {
    const unread = [...files(), ...added].filter(({ duration = 0 }) => !(duration > 0));
    const total = unread.length;
    state.setState({ status: 'checking', progress: { read: 0, total } });
    const durations = await readDurations(
      unread.map(({ path }) => path),
      (read) => state.setState({ progress: { read, total } }),
      still,
    );
    if (!still()) return null;
    const list = mapSame(withFiles(files(), added), (file) =>
      withChanges(file, { duration: file.duration || durations[file.path] || 0 }),
    );
    const isBlocked = isTooMuch(list);
    state.setState({ status: isBlocked ? 'blocked' : 'idle', progress: null });
    return isBlocked ? null : list;
  };

  /** Looks for a saved project of the same wedding while the files are read. */
  const recognize = async (paths: string[], still: StillCurrent): Promise<boolean> => {
    const sharing = await projects.findSharing(paths).catch(() => []);
    if (!still()) return false;
    state.setState({ imported: { paths, projects: sharing } });
    const { projectId } = film.getState();
    return sharing.some(({ id }) => id !== projectId);
  };

  const add = async (paths: string[]) => {
    if (isChecking() || paths.length === 0) return;
    const still = runs.begin();
    state.setState({ status: 'checking', progress: null, notice: '' });
    const videos = await collectVideos(paths, still);
    if (!still()) return;
    const recordings = onRecordings ? paths.filter(isAudioFile) : [];
    const fresh = withFiles(
      files(),
      videos.map((path) => ({ path, name: baseName(path) })),
    ).slice(files().length);
    const recognized = videos.length > 0 && recognize(videos, still);
    if (fresh.length > 0) {
      const list = await check(still, fresh);
      if (!list) return;
      state.setState({ isListOpen: false });
      const leftOut = new Set(film.getState().fpsSkippedFiles.map(({ path }) => path));
      change(list.filter(({ path, duration }) => duration || !leftOut.has(path)));
      if (isLeft) steps.scanLateFootage();
    } else {
      const isEmpty = videos.length + recordings.length === 0;
      state.setState({ status: 'idle', notice: isEmpty ? noVideosIn(paths) : '' });
      if (videos.length > 0) flash('duplicate');
    }
    if (recordings.length > 0) onRecordings?.(recordings);
    if (fresh.length > 0 && (await recognized)) flash('recognized');
  };

  const press = (event: KeyboardEvent) => {
    const direction = undoRedoShortcut(event);
    const list = direction && history[direction](files());
    if (!list) return;
    event.preventDefault();
    footage.changeFiles(list);
  };

  /** Posters that the next screens show. */
  const warmPosters = () => {
    const cold = files().filter(({ path }) => path && !warmed.has(path));
    if (cold.length === 0) return;
    for (const { path } of cold) warmed.add(path);
    const posters = cold.map(({ path }, index) => ({ filePath: path, clipId: `warm_${index}` }));
    void desktopBridge()
      ?.generatePostersBatch(posters)
      .catch(() => {});
  };

  return {
    state,
    add,

    browse: async () => {
      if (isChecking()) return;
      const chosen = await desktopBridge()?.selectMedia();
      if (chosen) await add([...chosen.files, ...chosen.dirs]);
    },

    remove: (path) => {
      if (state.getState().status === 'blocked') state.setState({ status: 'idle' });
      change(files().filter((file) => file.path !== path));
    },

    showList: (isListOpen) => state.setState({ isListOpen }),

    cancel: () => {
      runs.drop();
      state.setState({ status: 'idle', progress: null });
    },

    goOn: async () => {
      if (isChecking()) return;
      const list = await check(runs.begin());
      if (!list || isLeft) return;
      footage.changeFiles(list);
      steps.next('footage');
    },

    // New files are read to their end, wherever the user goes meanwhile.
    open: () => {
      isLeft = false;
      warmPosters();
      const stops = [
        film.subscribe((now, before) => {
          if (now.files !== before.files) warmPosters();
        }),
        watchOfflineFiles(
          files,
          (offline) => state.setState({ offline }),
          state.getState().offline,
        ),
      ];
      return () => {
        isLeft = true;
        for (const stop of stops) stop();
      };
    },

    listen: (page) => {
      const listening = { capture: true };
      const stopKeys = listenToKeys(() => page, press);
      window.addEventListener('dragover', refuseFiles, listening);
      return () => {
        stopKeys();
        window.removeEventListener('dragover', refuseFiles, listening);
      };
    },
  };
};
