import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { leaveRunOf } from '../../mediapool/generate.ts';
import { closeMediaPool, useMediaPool } from '../../mediapool/project.ts';
import { renameJob } from '../../projects/jobs/job-actions.ts';
import { refreshProjects, useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { localReels } from '../local-reels.ts';
import { remountFilm, replaceFilm, useOpenFilm } from '../open-film.ts';
import { forgetMovie } from '../shown-movie.ts';
import { refreshFilms } from './saved-films.ts';

/** What the lists do with the projects of this computer. */

const tellError = (message: string) => addToast({ message, type: 'error' });

const listFilms = (): ProjectIndexEntry[] =>
  tovixProjectStorage.available ? tovixProjectStorage.listProjects() : [];

/** False: it is open, and could not be saved for the last time. */
const removeFilm = (id: string): boolean => {
  // The next save of what is open would bring it back.
  const isOpen = useOpenFilm.getState().flow?.film.getState().projectId === id;
  if (isOpen && !replaceFilm(null)) return false;
  if (isOpen) remountFilm('new');
  tovixProjectStorage.deleteProject(id);
  return true;
};

const changeFilm = (change: () => void): void => {
  try {
    change();
  } catch {
    // The storage told the user.
  }
  refreshFilms();
};

/** What is open, or is made, of a removed project would bring it back with the next save. */
const forgetProject = (id: string): void => {
  leaveRunOf(id);
  if (useMediaPool.getState().id === id) closeMediaPool();
  forgetMovie(id);
  localReels.forget(id);
};

export const removeProject = async (id: string): Promise<void> => {
  const film = listFilms().find((saved) => saved.id === id);
  if (film)
    return changeFilm(() => {
      const isDraft = !film.hasBoard && !film.cloudJobId;
      if (removeFilm(id) && !isDraft) addToast({ message: 'Project removed' });
    });
  const isRemoved = await desktopBridge()
    ?.deleteProject(id)
    .catch(() => false);
  if (isRemoved) forgetProject(id);
  await refreshProjects();
  if (isRemoved) addToast({ message: 'Project removed' });
  else tellError('Delete failed');
};

const renameFilm = (id: string, name: string): void =>
  changeFilm(() => {
    const project = tovixProjectStorage.loadProject(id);
    if (project) tovixProjectStorage.saveProjects([{ ...project, name, renamed: true }]);
  });

/** The film of a job is called as the job is, wherever one reads its name. */
export const renameFilmOfJob = async (jobId: string, name: string): Promise<void> => {
  if (!(await renameJob(jobId, name))) return;
  const film = listFilms().find(({ cloudJobId }) => cloudJobId === jobId);
  if (film) renameFilm(film.id, name);
};

export const renameProject = async (id: string, name: string): Promise<void> => {
  if (listFilms().some((film) => film.id === id)) return renameFilm(id, name);
  useProjectsAndJobs.setState(({ projects }) => ({
    projects: projects.map((project) => (project.id === id ? { ...project, name } : project)),
  }));
  const isRenamed = await desktopBridge()
    ?.renameProject(id, name)
    .catch(() => false);
  await refreshProjects();
  if (!isRenamed) tellError('Rename failed');
};
