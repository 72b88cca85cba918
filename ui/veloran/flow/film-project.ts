import type { FlowState, StoredFlow } from '../../../common/films/flow.ts';
import type { StorageEntry } from '../../../common/projects/disk-store.ts';
import type {
  ProjectIndexEntry,
  ProjectRecord,
} from '../../../common/projects/highlights-project.ts';
import { FLOW_KEY } from '../../../common/projects/storage-keys.ts';
import { isChanged } from '../../board/edits/reset-board.ts';
import { BOARD_LAYOUT_KEY, type FilmKeys, POOL_SECTIONS_KEY } from '../../film/keys.ts';
import type { MakingStore } from '../../film/making.ts';
import { normalizeDupScan } from '../../film/model/scan-records.ts';
import { restoreFilm } from '../../film/record.ts';
import { storedFilm } from '../../film/saved-film.ts';
import type { FilmStore, Saving } from '../../film/saving.ts';
import { putWorkingFilm, type WorkingFilm } from '../../film/working-film.ts';
import { projectIdOfJob } from '../../projects/library/flow-copies.ts';
import { weddingDateText } from '../../projects/library/wedding-date.ts';
import type { ProjectStorage, StorageWrites } from '../../projects/storage/project-storage.ts';
import { parseStored, readStored } from '../../shared/stored-json.ts';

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

const PAUSE_MS = 1200;

/** What a project's film leaves out: it belongs to the place where the film is worked on. */
const ELSEWHERE: (keyof FlowState)[] = [
  'chapterStorageId',
  'sharedModeRevision',
  'sharedMovieId',
  'sharedOfferedPaths',
];

const projectFlow = (film: FlowState): StoredFlow => {
  const flow = storedFilm(film);
  for (const name of ELSEWHERE) delete flow[name];
  return flow;
};

/** What a film gives up for a new one: until that is made, its project keeps them. */
const BOARD = [
  'review',
  'cloudJobId',
  'generateState',
  'drafts',
  'initialRoundPreparedJobId',
  'boardEdits',
  'boardAssignmentSnapshot',
  'boardPlanInput',
  'contractSongPath',
] as const satisfies (keyof FlowState)[];

/**
 * A project's film that its user worked on, as a project of its own: the one that was made anew takes
 * its place, and would take all its rounds with it.
 */
const replacedProject = (
  project: ProjectRecord,
  projects: ProjectIndexEntry[],
): ProjectRecord | null => {
  const { cloudJobId, drafts, boardEdits, review } = restoreFilm(project.flow);
  const isWorkedOn = drafts.length > 1 || isChanged({ boardEdits, review }, drafts[0]);
  if (!cloudJobId || !isWorkedOn) return null;
  // The film that was made anew may be called so itself, and so may one of an earlier time.
  const isTaken = (id: string): boolean =>
    id === project.id ||
    projects.some((other) => other.id === id && other.cloudJobId !== cloudJobId);
  let id = projectIdOfJob(cloudJobId);
  while (isTaken(id)) id += '_before';
  return { ...project, id, flow: { ...project.flow, projectId: id } };
};

/**
 * A film that was left while it was on its way was saved apart from the one before it. Finished in
 * its own project, it would stand in the list twice.
 */
const leftCopyOf = (
  { projectId, cloudJobId, review }: FlowState,
  projects: ProjectIndexEntry[],
): string | undefined => {
  if (!review || !cloudJobId) return undefined;
  const copy = projects.find(({ id }) => id === projectIdOfJob(cloudJobId));
  // Somebody may have made another film of the copy since, and of one that cannot be read nothing is known.
  const isLeftCopy = copy?.cloudJobId === cloudJobId && !copy.hasBoard && copy.id !== projectId;
  return isLeftCopy ? copy.id : undefined;
};

/** What a project keeps beside its film. */
type Surroundings = Pick<ProjectRecord, 'boardLayout' | 'poolSections'>;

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
  /** As it was with the board that it gave up for a new one, until its project has that. */
  let givenUp: FlowState | null = null;

  const layoutKey = () => userScopedKey(BOARD_LAYOUT_KEY);
  const sectionsKey = () => userScopedKey(POOL_SECTIONS_KEY);

  const storedSurroundings = (): Surroundings => ({
    boardLayout: readStored(storage, layoutKey()),
    poolSections: readStored(storage, sectionsKey()),
  });

  const record = (
    state: FlowState,
    known: ProjectIndexEntry | undefined,
    surroundings: Surroundings,
  ): ProjectRecord => ({
    id: state.projectId,
    name: known?.renamed ? known.name : weddingDateText(state.weddingDate),
    renamed: known?.renamed,
    savedAt: Date.now(),
    createdAt: known?.createdAt ?? Date.now(),
    filesCount: state.files.length,
    hasBoard: Boolean(state.review),
    flow: projectFlow(state),
    ...surroundings,
  });

  const hasNothing = ({ songs, files }: FlowState): boolean => songs.length + files.length === 0;

  /** A film that lost its board, by a fresh start for one, must not take it from the project too. */
  const losesBoard = ({ review }: FlowState, known: ProjectIndexEntry | undefined): boolean =>
    known?.hasBoard === true && !review;

  /** Another film of the same project is there, and its board was made of another job. */
  const replacesFilm = (
    { review, cloudJobId }: FlowState,
    known: ProjectIndexEntry | undefined,
  ): boolean => known?.hasBoard === true && review !== null && known.cloudJobId !== cloudJobId;

  /** What goes on without the board, beside the board that the project has. */
  const besideBoard = (project: ProjectRecord, now: ProjectRecord): ProjectRecord => {
    const { savedAt, flow } = now;
    // The film that is on its way has a project of its own once it is left.
    if (flow.cloudJobId)
      return { ...project, savedAt, flow: { ...project.flow, dupScan: flow.dupScan } };
    const board = Object.fromEntries(BOARD.map((name) => [name, project.flow[name]]));
    return { ...now, hasBoard: true, flow: { ...flow, ...board } };
  };

  const saveNow = (state: FlowState): void => {
    // What the page's end still changes, as by giving up an upload, would be saved with the layout of
    // the film that was put in this one's place.
    if (isLeft || hasNothing(state)) return;
    const projects = storage.listProjects();
    const known = projects.find(({ id }) => id === state.projectId);
    const dupScan = normalizeDupScan(state.dupScan, state.files);
    const isReplaced = replacesFilm(state, known);
    const before =
      isReplaced || losesBoard(state, known) ? storage.loadProject(state.projectId) : null;
    const surroundings = storedSurroundings();
    const now = record({ ...state, dupScan }, known, surroundings);
    const replaced = isReplaced && before ? replacedProject(before, projects) : null;
    if (replaced) writes.saveProjects([replaced]);
    writes.saveProjects([before && !isReplaced ? besideBoard(before, now) : now]);
    const copy = leftCopyOf(state, projects);
    if (copy) writes.deleteProject(copy);
    savedFilm = state;
    savedSurroundings = JSON.stringify(surroundings);
  };

  const save = (): void => {
    if (givenUp) saveNow(givenUp);
    givenUp = null;
    saveNow(film.getState());
  };

  /** The store has the film already, as soon as its last changes are there. */
  const saveFilm = async (project: ProjectRecord): Promise<void> => {
    const { flow: _flow, ...facts } = project;
    const key = userScopedKey(FLOW_KEY);
    await saving.begin();
    // It was saved for the last time, and another film lies under its key by now.
    if (isLeft) return;
    // A film that gave up its board, for a new one, must not take it from the project too.
    const { review, cloudJobId } = film.getState();
    const hasLostBoard =
      Boolean(project.flow.review) && !(review && cloudJobId === project.flow.cloudJobId);
    const isKnown =
      !hasLostBoard &&
      (await writes.request({ op: 'save-film', key, project: facts, without: ELSEWHERE }));
    if (!isKnown && !isLeft) await writes.request({ op: 'save', project });
  };

  const saveLater = async (state: FlowState): Promise<void> => {
    const projects = await writes.request({ op: 'list' });
    const known = projects.find(({ id }) => id === state.projectId);
    const surroundings = {
      boardLayout: parseStored(await storage.readItem(layoutKey())),
      poolSections: parseStored(await storage.readItem(sectionsKey())),
    } as Surroundings;
    const isSaved =
      known && state === savedFilm && JSON.stringify(surroundings) === savedSurroundings;
    if (isLeft || hasNothing(state) || isSaved) return;
    const now = record(state, known, surroundings);
    const isReplaced = replacesFilm(state, known);
    const before =
      isReplaced || losesBoard(state, known)
        ? await writes.request({ op: 'load', id: state.projectId })
        : null;
    const replaced = isReplaced && before ? replacedProject(before, projects) : null;
    if (replaced) await writes.request({ op: 'save', project: replaced });
    if (isLeft) return;
    if (before && !isReplaced)
      await writes.request({ op: 'save', project: besideBoard(before, now) });
    else await saveFilm(now);
    const copy = leftCopyOf(state, projects);
    if (copy) await writes.request({ op: 'delete', id: copy });
    savedFilm = state;
    savedSurroundings = JSON.stringify(surroundings);
  };

  const saveBoth = async (): Promise<void> => {
    const board = givenUp;
    if (board) await saveLater(board);
    if (givenUp === board) givenUp = null;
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
    const known = storage.listProjects().find(({ id }) => id === state.projectId);
    if (!known?.hasBoard || known.cloudJobId === jobId) return;
    const apart = { ...state, projectId: projectIdOfJob(jobId) };
    writes.saveProjects([record(apart, undefined, storedSurroundings())]);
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
      const known = storage.listProjects().find(({ id }) => id === state.projectId);
      return losesBoard(state, known) && making.getState().what === null;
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
        if (before.review && !now.review && before !== savedFilm) givenUp = before;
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
