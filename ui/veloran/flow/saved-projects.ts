import type { FlowState } from '../../../common/films/flow.ts';
import type {
  ProjectIndexEntry,
  ProjectRecord,
} from '../../../common/projects/highlights-project.ts';
import { FLOW_KEY } from '../../../common/projects/storage-keys.ts';
import { keysOfBoard } from '../../board/kept-view.ts';
import { BOARD_LAYOUT_KEY, type FilmKeys, POOL_SECTIONS_KEY } from '../../film/keys.ts';
import type { FlowStepId } from '../../film/model/steps.ts';
import { restoreInSteps } from '../../film/restore-in-steps.ts';
import { atStep, type WorkingFilm, workingFilmEntries } from '../../film/working-film.ts';
import { findFilmsWith } from '../../projects/library/films-with.ts';
import type { ProjectStorage } from '../../projects/storage/project-storage.ts';
import { baseName } from '../../shared/base-name.ts';
import { createRuns, type StillCurrent } from '../../shared/latest-run.ts';
import { pause } from '../../shared/pause.ts';
import type { FilmProject } from './film-project.ts';

export interface Opening {
  still?: StillCurrent;
  /** The film as its project has it, whatever is on its way there, and whatever step it was left on. */
  step?: FlowStepId;
}

/** The owner's highlights projects, the open film among them. */
export interface SavedProjects {
  list(): Promise<ProjectIndexEntry[]>;
  /** The projects that hold some of the files. */
  findSharing(paths: string[]): Promise<ProjectRecord[]>;
  /**
   * Begins anew on that film, once it is read. False: it is not there, the open one could not be
   * stored, or another one was opened meanwhile.
   */
  open(id: string, opening?: Opening): Promise<boolean>;
  /** The same with a film that was read, or made of what the service keeps. */
  show(film: WorkingFilm, still?: StillCurrent): Promise<boolean>;
  /** What is being opened no longer is. */
  drop(): void;
  /** Saves the open film and begins anew on an empty one, unless it can't be stored. */
  startNew(): Promise<void>;
}

interface Parts extends FilmKeys {
  project: FilmProject;
  storage: ProjectStorage;
  /** Begins anew on the film that was put in place; it may be restored already. */
  beginAnew: (film?: FlowState | null) => void;
  /** Whether what is on its way for the open film may end. */
  mayStop: () => Promise<boolean>;
}

/** What the film that is left is saved with. */
const SURROUNDINGS = [BOARD_LAYOUT_KEY, POOL_SECTIONS_KEY];

export const createSavedProjects = (parts: Parts): SavedProjects => {
  const { project, storage, userScopedKey, beginAnew, mayStop } = parts;
  const openings = createRuns();
  /** Puts a film in the place of the open one, and holds up nobody meanwhile. */
  const put = async (film: WorkingFilm, isWanted: () => Promise<boolean>): Promise<boolean> => {
    const isLast = openings.begin();
    // A large film was just read, and each of these takes as long as that.
    await pause(0);
    const entries = workingFilmEntries(parts, film);
    await pause(0);
    const restored = await restoreInSteps(film.flow);
    // What fails is told when the open film is left.
    await project.saveMeanwhile().catch(() => {});
    await storage.readAhead([...SURROUNDINGS.map(userScopedKey), ...keysOfBoard(film.flow)]);
    if (!isLast() || !(await isWanted())) return false;
    if (!isLast() || !project.replaceBySaved(entries)) return false;
    beginAnew(restored);
    return true;
  };

  const show = (film: WorkingFilm, still: StillCurrent = () => true): Promise<boolean> =>
    put(film, async () => still() && (await mayStop()) && still());

  return {
    list: () => storage.request({ op: 'list' }),

    findSharing: async (paths) => {
      const files = paths.map((path) => ({ path, name: baseName(path) }));
      const films = await findFilmsWith(storage, files, userScopedKey(FLOW_KEY));
      const byProject = new Map(films.map((flow) => [flow.projectId, flow]));
      return (await storage.request({ op: 'list' })).flatMap((entry) => {
        const flow = byProject.get(entry.projectId);
        // An earlier film of a chapter is no film of the whole day.
        return flow && !flow.formerChapter ? { ...entry, flow } : [];
      });
    },

    open: async (id, { still, step } = {}) => {
      const isLast = openings.begin();
      // Its own film of before has what was changed until now. What fails is told when it is left.
      if (project.isOf(id)) await project.saveMeanwhile().catch(() => {});
      const saved = await storage.request({ op: 'load', id });
      if (!saved?.flow || !isLast()) return false;
      return show(atStep(saved, step), still);
    },

    show,

    drop: openings.drop,

    startNew: async () => {
      await put({ flow: {} }, async () => true);
    },
  };
};
