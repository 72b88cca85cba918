import { isFullMovie, type LegacyProject } from '../../../common/projects/legacy-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { openMediaPool } from '../../mediapool/project.ts';
import { watchAgain } from '../../mediapool/watch-again.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { recoverFullMovieProjects } from '../../projects/library/full-movie-recovery.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { localReels } from '../local-reels.ts';
import { openSavedFilm } from '../open-film.ts';
import { showProduct } from '../product.ts';
import {
  type MovieOptions,
  openMovie,
  startNewMovie,
  useOpenMovie,
  withScreenCopy,
} from './open-movie.ts';

export interface OpenOptions extends MovieOptions {
  /** A switch between the products opens it, and tells of a failure itself. */
  linkedNavigation?: { still: () => boolean };
}

/** What the user opened last counts, however long something before it takes. */
export const opens = createRuns();

/** For an account that signs out: the next one finds nothing of it open. */
export const closeProjects = (): void => {
  opens.drop();
  localReels.leave();
  startNewMovie('new');
};

export const CANNOT_OPEN = "Couldn't open this project. Please try again.";

/** Most full movies are as the page has them in its list. */
const loadProject = async (id: string): Promise<LegacyProject | null | undefined> => {
  const listed = useProjectsAndJobs.getState().projects.find((project) => project.id === id);
  if (!listed || !isFullMovie(listed)) return desktopBridge()?.loadProject(id);
  const saved = await desktopBridge()?.loadProject(id, { listedAt: listed.savedAt });
  return saved && isFullMovie(saved) ? { ...saved, zaze: saved.zaze ?? listed.zaze } : saved;
};

const findProject = async (id: string): Promise<LegacyProject | null> => {
  const saved = await withScreenCopy(id, await loadProject(id));
  if (saved) return saved;
  const { projects, jobs } = useProjectsAndJobs.getState();
  return recoverFullMovieProjects(projects, jobs).find((movie) => movie.id === id) ?? null;
};

/** Opens any saved project in its product, as it was left. False: it could not be opened. */
export const openProject = async (
  id: string | null | undefined,
  options: OpenOptions = {},
): Promise<boolean> => {
  if (!id) return false;
  const isLatest = opens.begin();
  const { linkedNavigation } = options;
  const still = () => isLatest() && linkedNavigation?.still() !== false;
  try {
    if (tovixProjectStorage.available) {
      const films = await tovixProjectStorage.request({ op: 'list' });
      if (!still()) return false;
      const isFilm = films.some((film) => film.id === id);
      if (isFilm) return openSavedFilm(id);
    }
    const project = await findProject(id);
    if (!project || !still()) return false;
    if (project.type === 'zaze') {
      if (!(await openMovie({ ...project, id }, options, still))) return false;
      showProduct('full-movie');
    } else if (project.type === 'reel') {
      localReels.open({ id, reel: project.reel });
      showProduct('reels');
    } else {
      openMediaPool(id, project);
      watchAgain(id, project);
      showProduct('media-pool');
    }
    return true;
  } catch (error) {
    console.error('[full-movie-open]', error);
    if (!linkedNavigation && still()) addToast({ message: CANNOT_OPEN, type: 'error' });
    return false;
  }
};

/** After a reload the movie goes on where it was; without it a new one begins. */
export const reopenMovie = (): void => {
  const { reopening } = useOpenMovie.getState();
  if (reopening) void openProject(reopening).then(() => useOpenMovie.setState({ reopening: null }));
};
