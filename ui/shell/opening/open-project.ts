import { errorMessage } from '../../../common/coded-error.ts';
import { isFullMovie, type LegacyProject } from '../../../common/projects/legacy-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { findReplaced } from '../../media/offline-files.ts';
import { openMediaPool } from '../../mediapool/project.ts';
import { watchAgain } from '../../mediapool/watch-again.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { recoverFullMovieProjects } from '../../projects/library/full-movie-recovery.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { filesOf } from '../../reels/model/picks.ts';
import type { StillCurrent } from '../../shared/latest-run.ts';
import { localReels } from '../local-reels.ts';
import { openSavedFilm } from '../open-film.ts';
import { showProduct, useProduct } from '../product.ts';
import type { ProductMode } from '../product-names.ts';
import { startNewMovie, useOpenMovie } from '../shown-movie.ts';
import {
  MADE_ELSEWHERE,
  type MovieOptions,
  openMovie,
  showOpenMovie,
  withScreenCopy,
} from './open-movie.ts';
import { beginOpening, dropOpening, endOpening } from './opens.ts';

export interface OpenOptions extends MovieOptions {
  /** Whoever opens a movie on the way to something shows it himself, and catches what fails. */
  onTheWay?: StillCurrent;
}

/** For an account that signs out: the next one finds nothing of it open. */
export const closeProjects = (): void => {
  dropOpening();
  localReels.leave();
  startNewMovie('new');
};

export const CANNOT_READ = 'Its file is damaged, and was kept as it is.';
export const CANNOT_OPEN = "Couldn't open this project. Please try again.";

const tellFailure = (error: unknown): void => {
  const reason = errorMessage(error);
  // For what trying again does not help.
  const isLasting = [CANNOT_READ, MADE_ELSEWHERE].includes(reason);
  addToast({ message: isLasting ? reason : CANNOT_OPEN, type: 'error' });
};

/** Most full movies are as the page has them in its list. */
const loadProject = async (id: string): Promise<LegacyProject | null | undefined> => {
  const listed = useProjectsAndJobs.getState().projects.find((project) => project.id === id);
  if (!listed || !isFullMovie(listed)) return desktopBridge()?.loadProject(id);
  const saved = await desktopBridge()?.loadProject(id, { listedAt: listed.savedAt });
  return saved && isFullMovie(saved) ? { ...saved, zaze: saved.zaze ?? listed.zaze } : saved;
};

export const findProject = async (id: string): Promise<LegacyProject | null> => {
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
  const { onTheWay } = options;
  const { projects } = useProjectsAndJobs.getState();
  if (projects.some((project) => project.id === id && project.isDamaged)) {
    addToast({ message: CANNOT_READ, type: 'error' });
    return false;
  }
  const still = onTheWay ?? beginOpening();
  const show = (mode: ProductMode): true => {
    if (!onTheWay) showProduct(mode);
    return true;
  };
  try {
    if (showOpenMovie(id, options)) return show('full-movie');
    if (tovixProjectStorage.available) {
      const films = await tovixProjectStorage.request({ op: 'list' });
      if (!still()) return false;
      const film = films.find((film) => film.id === id);
      if (film?.isDamaged) throw new Error(CANNOT_READ);
      if (film) return await openSavedFilm(id, { still });
    }
    const project = await findProject(id);
    if (!still() || (!project && onTheWay)) return false;
    if (!project) throw new Error('There is no such project');
    if (project.type === 'zaze') {
      if (!onTheWay) useProduct.setState({ loading: 'full-movie' });
      return (await openMovie({ ...project, id }, options, still)) && show('full-movie');
    }
    // Its posters would be another wedding's for a moment.
    if (project.type === 'reel') {
      if (project.reel) await findReplaced(filesOf(project.reel));
      if (!still()) return false;
      localReels.open({ id, reel: project.reel });
      return show('reels');
    }
    await findReplaced(project.mpClips ?? []);
    if (!still()) return false;
    openMediaPool(id, project);
    watchAgain(id, project);
    return show('media-pool');
  } catch (error) {
    if (onTheWay) throw error;
    console.error('[full-movie-open]', error);
    if (still()) tellFailure(error);
    return false;
  } finally {
    if (!onTheWay) endOpening(still);
  }
};

/** After a reload the movie goes on where it was, whatever its user looks at meanwhile. */
export const reopenMovie = async (): Promise<void> => {
  const { reopening } = useOpenMovie.getState();
  if (!reopening) return;
  const still = () => useOpenMovie.getState().reopening === reopening;
  try {
    await openProject(reopening, { onTheWay: still });
  } catch (error) {
    console.error('[full-movie-open]', error);
    if (still()) tellFailure(error);
  }
  // There is none any more: a new one begins.
  if (still()) useOpenMovie.setState({ reopening: null });
};
