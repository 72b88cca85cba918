import type { FlowState } from '../../../common/films/flow.ts';
import type { DupScanSession } from '../../../common/films/footage-scan.ts';
import type { ProjectIndexEntry, ProjectRecord } from '../../../common/projects/records.ts';
import { FLOW_KEY } from '../../../common/projects/storage-keys.ts';
import { weddingDateText } from '../../projects/library/wedding-date.ts';
import type { ProjectStorage, StorageWrites } from '../../projects/storage/project-storage.ts';
import { readStored } from '../../shared/stored-json.ts';
import { normalizeDupScan } from '../model/scan-records.ts';
import { BOARD_LAYOUT_KEY, type FilmKeys, POOL_SECTIONS_KEY } from './keys.ts';
import type { FilmStore, Saving } from './saving.ts';

/** The owner's highlights projects, this film among them. */
export interface SavedProjects {
  listSavedProjects(): ProjectIndexEntry[];
  /** With its film, which the list leaves out. */
  loadSavedProject(id: string): ProjectRecord | null;
  saveCurrentProject(dupScan?: DupScanSession): void;
  /** Reloads the page on the other film. */
  openSavedProject(id: string): void;
  deleteSavedProject(id: string): void;
  /** Saves this film and reloads the page on an empty one. */
  startNewProject(): void;
  /** Saves a moment after the last change, and when the page is left. */
  follow(): () => void;
}

const PAUSE_MS = 1200;

/** What a project's film leaves out: it belongs to the place where the film is worked on. */
const projectFlow = ({
  chapterStorageId: _chapter,
  sharedModeRevision: _revision,
  sharedMovieId: _movie,
  sharedOfferedPaths: _offered,
  ...film
}: FlowState): Partial<FlowState> => {
  const { map, ...audioScan } = film.audioScan;
  return {
    ...film,
    audioScan: { ...audioScan, mapPath: map?._mapPath ?? audioScan.mapPath ?? '' },
  };
};

interface Parts {
  film: FilmStore;
  saving: Saving;
  storage: ProjectStorage;
  /** Does nothing once the film's owner has signed out. */
  writes: StorageWrites;
  keys: FilmKeys;
  reload: () => void;
}

export const createSavedProjects = (parts: Parts): SavedProjects => {
  const { film, saving, storage, writes, keys, reload } = parts;
  const { userScopedKey } = keys;
  let savedFilm: FlowState | null = null;

  const put = (key: string, value: unknown): void => {
    if (value === null || value === undefined) writes.removeItem(userScopedKey(key));
    else writes.setItem(userScopedKey(key), JSON.stringify(value));
  };

  const loadSavedProject = (id: string): ProjectRecord | null => storage.loadProject(id);

  const record = (state: FlowState, known: ProjectIndexEntry | undefined): ProjectRecord => ({
    id: state.projectId,
    name: weddingDateText(state.weddingDate),
    savedAt: Date.now(),
    createdAt: known?.createdAt ?? Date.now(),
    filesCount: state.files.length,
    hasBoard: Boolean(state.review),
    flow: projectFlow(state),
    boardLayout: readStored(storage, userScopedKey(BOARD_LAYOUT_KEY)),
    poolSections: readStored(storage, userScopedKey(POOL_SECTIONS_KEY)),
  });

  const saveCurrentProject = (scan?: DupScanSession): void => {
    const state = film.getState();
    if (state.songs.length === 0 && state.files.length === 0) return;
    const known = storage.listProjects().find(({ id }) => id === state.projectId);
    const dupScan = normalizeDupScan(scan ?? state.dupScan, state.files);
    // A film that lost its board, by a fresh start for one, must not take it from the project too.
    const withBoard = known?.hasBoard && !state.review ? loadSavedProject(known.id) : null;
    const project = withBoard
      ? { ...withBoard, savedAt: Date.now(), flow: { ...withBoard.flow, dupScan } }
      : record({ ...state, dupScan }, known);
    writes.saveProjects([project]);
    savedFilm = state;
  };

  const saveQuietly = (): void => {
    if (film.getState() === savedFilm) return;
    try {
      saveCurrentProject();
    } catch {
      // The storage told the user.
    }
  };

  return {
    listSavedProjects: () => storage.listProjects(),
    loadSavedProject,
    saveCurrentProject,

    openSavedProject: (id) => {
      const project = loadSavedProject(id);
      if (!project?.flow) return;
      saveQuietly();
      saving.close();
      put(FLOW_KEY, project.flow);
      put(BOARD_LAYOUT_KEY, project.boardLayout);
      put(POOL_SECTIONS_KEY, project.poolSections);
      reload();
    },

    deleteSavedProject: (id) => writes.deleteProject(id),

    startNewProject: () => {
      saveQuietly();
      saving.close();
      for (const key of [FLOW_KEY, BOARD_LAYOUT_KEY, POOL_SECTIONS_KEY]) put(key, null);
      reload();
    },

    follow: () => {
      let timer: ReturnType<typeof setTimeout> | undefined;
      const stop = film.subscribe(() => {
        clearTimeout(timer);
        timer = setTimeout(saveQuietly, PAUSE_MS);
      });
      window.addEventListener('beforeunload', saveQuietly);
      return () => {
        stop();
        clearTimeout(timer);
        window.removeEventListener('beforeunload', saveQuietly);
        saveQuietly();
      };
    },
  };
};
