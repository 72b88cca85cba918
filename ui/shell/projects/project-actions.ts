import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { leaveRunOf } from '../../mediapool/generate.ts';
import { closeMediaPool, useMediaPool } from '../../mediapool/project.ts';
import { refreshProjects, useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { remountFilm, replaceFilm, useOpenFilm } from '../open-film.ts';
import { refreshFilms } from './saved-films.ts';

/** What the lists do with the projects of this computer. */

const tellError = (message: string) => addToast({ message, type: 'error' });

const findFilm = (id: string): ProjectIndexEntry | undefined =>
  tovixProjectStorage.available
    ? tovixProjectStorage.listProjects().find((film) => film.id === id)
    : undefined;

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

export const removeProject = async (id: string): Promise<void> => {
  const film = findFilm(id);
  if (film)
    return changeFilm(() => {
      const isDraft = !film.hasBoard && !film.cloudJobId;
      if (removeFilm(id) && !isDraft) addToast({ message: 'Project removed' });
    });
  const isRemoved = await desktopBridge()
    ?.deleteProject(id)
    .catch(() => false);
  if (isRemoved) leaveRunOf(id);
  // The next save of what is open would bring it back.
  if (isRemoved && useMediaPool.getState().id === id) closeMediaPool();
  await refreshProjects();
  if (isRemoved) addToast({ message: 'Project removed' });
  else tellError('Delete failed');
};

export const renameProject = async (id: string, name: string): Promise<void> => {
  if (findFilm(id))
    return changeFilm(() => {
      const project = tovixProjectStorage.loadProject(id);
      if (project) tovixProjectStorage.saveProjects([{ ...project, name, renamed: true }]);
    });
  useProjectsAndJobs.setState(({ projects }) => ({
    projects: projects.map((project) => (project.id === id ? { ...project, name } : project)),
  }));
  const isRenamed = await desktopBridge()
    ?.renameProject(id, name)
    .catch(() => false);
  await refreshProjects();
  if (!isRenamed) tellError('Rename failed');
};
