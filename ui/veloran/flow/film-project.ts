import type { FlowState } from '../../../common/films/flow.ts';
import type { StorageEntry } from '../../../common/projects/disk-store.ts';
import type { ProjectRecord } from '../../../common/projects/highlights-project.ts';
import { FLOW_KEY } from '../../../common/projects/storage-keys.ts';
import {
  BOARD_LAYOUT_KEY,
  deleteFilm,
  type FilmKeys,
  keysBesideFilm,
  POOL_SECTIONS_KEY,
} from '../../film/keys.ts';
import type { MakingStore } from '../../film/making.ts';
import type { FilmStore, Saving } from '../../film/saving.ts';
import { putWorkingFilm, type WorkingFilm } from '../../film/working-film.ts';
import { projectIdForJob } from '../../projects/library/flow-copies.ts';
import type { ProjectStorage, StorageWrites } from '../../projects/storage/project-storage.ts';
import { createRuns, type StillCurrent } from '../../shared/latest-run.ts';
import { parseStored, readStored } from '../../shared/stored-json.ts';
import {
  changesBoard,
  ELSEWHERE,
  hasNothing,
  losesBoard,
  planSave,
  projectOf,
  type Surroundings,
  weddingOf,
} from './save-plan.ts';

/** The film that is worked on, as one of its owner's projects. */
export interface FilmProject {
  /** Nothing had been done in this film before it was opened. */
  isNewProject: boolean;
  /** Throws when it cannot be stored; the storage has told the user. */
  save(): void;
  /** As `save`, when there is something new. */
  saveChanges(): void;
  /** The same while the user goes on working: nothing waits for the disk. */
  saveMeanwhile(): Promise<void>;
  /**
   * A new film of a project that has one already takes its place only with its board. Left before
   * that, it is a project of its own: its songs and sections may be others by now.
   */
  saveApart(): void;
  isOf(id: string): boolean;
  /** This film gave up its board for a new one that did not come: its project still has it. */
  hasBoardBehind(): boolean;
  /**
   * Saves this film for the last time and puts another one, or an empty one, where the flow begins
   * from. False: that could not be stored, and this film goes on.
   */
  replace(project: WorkingFilm | null): boolean;
  /** The same for a film that is in its own project too: the page does not wait until it is written. */
  replaceBySaved(entries: StorageEntry[]): boolean;
  /** Saves a moment after a change, and when the page is left. */
  follow(): () => void;
}

/** A project is written whole: seldomer than the film, and its first change waits for those that follow. */
const PAUSE_MS = 1200;

interface Parts {
  film: FilmStore;
  making: MakingStore;
  saving: Saving;
  storage: ProjectStorage;
  /** Does nothing once the film's owner has signed out. */
  writes: StorageWrites;
  keys: FilmKeys;
}

export const createFilmProject = (parts: Parts): FilmProject => {
  const { film, making, saving, storage, writes, keys } = parts;
  const { userScopedKey } = keys;
  const { songs, files, cloudJobId, review } = film.getState();
  const isNewProject = songs.length + files.length === 0 && !cloudJobId && !review;
  let savedFilm: FlowState | null = null;
  let savedSurroundings = '';
  let isLeft = false;
  /** One that goes on when all is saved at once would put the film back as it was when it began. */
  const laterSaves = createRuns();
  /** As it was with each board that it gave up for a new one, until its project has that. */
  const givenUp = new Set<FlowState>();

  const layoutKey = () => userScopedKey(BOARD_LAYOUT_KEY);
  const sectionsKey = () => userScopedKey(POOL_SECTIONS_KEY);

  const storedSurroundings = (): Surroundings => ({
    boardLayout: readStored(storage, layoutKey()),
    poolSections: readStored(storage, sectionsKey()),
  });

  const saveNow = (state: FlowState): void => {
    // What the page's end still changes, as by giving up an upload, would be saved with the layout of
    // the film that was put in this one's place.
    if (isLeft || hasNothing(state)) return;
    laterSaves.drop();
    const projects = storage.listProjects();
    const before = changesBoard(state, projects) ? storage.loadProject(state.projectId) : null;
    const surroundings = storedSurroundings();
    const plan = planSave(state, { projects, before, surroundings });
    const { replaced, project, copy } = plan;
    if (replaced) {
      writes.saveProjects([replaced]);
      film.setState({ earlierFilm: plan.earlierFilm });
    }
    writes.saveProjects([project]);
    if (copy) deleteFilm(writes, keys, copy);
    savedFilm = state;
    savedSurroundings = JSON.stringify(surroundings);
  };

  const save = (): void => {
    for (const board of givenUp) {
      saveNow(board);
      givenUp.delete(board);
    }
    saveNow(film.getState());
  };

  /** The store has the film already, as soon as its last changes are there. */
  const saveFilm = async (project: ProjectRecord, still: StillCurrent): Promise<void> => {
    const { flow: _flow, ...facts } = project;
    const key = userScopedKey(FLOW_KEY);
    await saving.begin();
    // It was saved for the last time, and another film lies under its key by now.
    if (!still()) return;
    // A film that gave up its board, for a new one, must not take it from the project too.
    const { review, cloudJobId } = film.getState();
    const hasLostBoard =
      Boolean(project.flow.review) && !(review && cloudJobId === project.flow.cloudJobId);
    const isKnown =
      !hasLostBoard &&
      (await writes.request({ op: 'save-film', key, project: facts, without: ELSEWHERE }));
    if (!isKnown && still()) await writes.request({ op: 'save', project });
  };

  /** As `deleteFilm`, without holding up the page. */
  const deleteCopy = async (id: string): Promise<void> => {
    await writes.request({ op: 'delete', id });
    for (const key of keysBesideFilm(keys, id)) await writes.request({ op: 'remove', key });
  };

  const saveLater = async (state: FlowState): Promise<void> => {
    const isLatest = laterSaves.begin();
    const still = () => isLatest() && !isLeft;
    const projects = await writes.request({ op: 'list' });
    const known = projects.find(({ id }) => id === state.projectId);
    const surroundings = {
      boardLayout: parseStored(await storage.readItem(layoutKey())),
      poolSections: parseStored(await storage.readItem(sectionsKey())),
    } as Surroundings;
    const isSaved =
      known && state === savedFilm && JSON.stringify(surroundings) === savedSurroundings;
    if (!still() || hasNothing(state) || isSaved) return;
    const before = changesBoard(state, projects)
      ? await writes.request({ op: 'load', id: state.projectId })
      : null;
    if (!still()) return;
    const plan = planSave(state, { projects, before, surroundings });
    const { replaced, project, copy } = plan;
    if (replaced) {
      await writes.request({ op: 'save', project: replaced });
      film.setState({ earlierFilm: plan.earlierFilm });
    }
    if (!still()) return;
    if (plan.isMixed) await writes.request({ op: 'save', project });
    else await saveFilm(project, still);
    if (!still()) return;
    if (copy) await deleteCopy(copy);
    savedFilm = state;
    savedSurroundings = JSON.stringify(surroundings);
  };

  const saveBoth = async (): Promise<void> => {
    for (const board of givenUp) {
      await saveLater(board);
      givenUp.delete(board);
    }
    await saveLater(film.getState());
  };

  let lastSave = Promise.resolve();
  /** One after the other: of two at once, the later one would not know yet that the project has a board. */
  const saveMeanwhile = (): Promise<void> => {
    lastSave = lastSave.catch(() => {}).then(saveBoth);
    return lastSave;
  };

  const saveApart = (): void => {
    const state = film.getState();
    const { cloudJobId: jobId, review } = state;
    if (isLeft || !jobId || review) return;
    const projects = storage.listProjects();
    const known = projects.find(({ id }) => id === state.projectId);
    if (!known?.hasBoard || known.cloudJobId === jobId) return;
    const apart = { ...state, projectId: projectIdForJob(jobId, projects) };
    // Under another id it would be a film without its speech.
    const beside = keysBesideFilm(keys, apart.projectId);
    for (const [index, key] of keysBesideFilm(keys, state.projectId).entries()) {
      const kept = storage.getItem(key);
      if (kept !== null) writes.setItem(beside[index] ?? '', kept);
    }
    const called = { ...known, createdAt: undefined, weddingId: weddingOf(known) };
    writes.saveProjects([projectOf(apart, called, storedSurroundings())]);
  };

  const saveChanges = (): void => {
    if (isLeft) return;
    const isSaved = film.getState() === savedFilm;
    if (!isSaved || JSON.stringify(storedSurroundings()) !== savedSurroundings) save();
  };

  const saveLast = (): void => {
    // Whoever signs out has it saved before: nobody is asked for afterwards.
    if (!storage.available) return;
    try {
      saveChanges();
      saveApart();
    } catch {
      // The storage told the user.
    }
  };

  const leaveFor = (put: () => void): boolean => {
    // Another film was put in its place already.
    if (isLeft) return false;
    try {
      saveChanges();
      saveApart();
      saving.flush();
      isLeft = true;
      put();
    } catch {
      // The storage told the user.
      isLeft = false;
      return false;
    }
    saving.close();
    return true;
  };

  return {
    isNewProject,
    save,
    saveChanges,
    saveMeanwhile,
    saveApart,

    isOf: (id) => film.getState().projectId === id,

    hasBoardBehind: () => {
      const state = film.getState();
      return losesBoard(state, storage.listProjects()) && making.getState().what === null;
    },

    replace: (project) => leaveFor(() => putWorkingFilm(writes, keys, project)),
    replaceBySaved: (entries) =>
      leaveFor(() => {
        // The storage tells the user what fails.
        for (const entry of entries) writes.writeItemSoon(...entry).catch(() => {});
      }),

    follow: () => {
      let timer: ReturnType<typeof setTimeout> | undefined;
      let isSaving = false;
      let isOver = false;
      /** Not anew with each change: a start begins from the project, not from the film that was open. */
      const saveSoon = (): void => {
        if (!isOver) timer ??= setTimeout(saveChanged, PAUSE_MS);
      };
      const saveChanged = async (): Promise<void> => {
        timer = undefined;
        // On a slow disk saves that overtake each other would never end.
        if (isSaving) return saveSoon();
        isSaving = true;
        // The storage tells the user of a full disk; there may be room again before the next change.
        await saveMeanwhile().catch(saveSoon);
        isSaving = false;
      };
      const stop = film.subscribe((now, before) => {
        if (before.review && !now.review && before !== savedFilm) givenUp.add(before);
        saveSoon();
      });
      window.addEventListener('beforeunload', saveLast);
      return () => {
        isOver = true;
        stop();
        clearTimeout(timer);
        window.removeEventListener('beforeunload', saveLast);
        saveLast();
      };
    },
  };
};
