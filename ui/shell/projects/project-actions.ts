import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { forgetClassicProject, useClassicProject } from '../classic/classic-project.ts';
import { remountFilm, replaceFilm, useOpenFilm } from '../open-film.ts';
import { refreshProjects, useProjectsAndJobs } from '../projects-and-jobs.ts';
import { refreshFilms } from './saved-films.ts';

/** What the lists do with the projects of this computer. */

const isFilm = (id: string): boolean =>
  tovixProjectStorage.available &&
  tovixProjectStorage.listProjects().some((film) => film.id === id);

const removeFilm = (id: string): void => {
  // Its next save would bring it back.
  const isOpen = useOpenFilm.getState().flow?.film.getState().projectId === id;
  if (isOpen && !replaceFilm(null)) return;
  if (isOpen) remountFilm('new');
  tovixProjectStorage.deleteProject(id);
};

export const removeProject = async (id: string): Promise<void> => {
  if (isFilm(id)) {
    removeFilm(id);
    return refreshFilms();
  }
  const isRemoved = await desktopBridge()
    ?.deleteProject(id)
    .catch(() => false);
  // Its next save would bring it back.
  if (isRemoved && useClassicProject.getState().id === id) forgetClassicProject();
  await refreshProjects();
  if (isRemoved) addToast({ message: 'Project removed' });
  else addToast({ message: 'Delete failed', type: 'error' });
};

export const renameProject = async (id: string, name: string): Promise<void> => {
  if (isFilm(id)) {
    const project = tovixProjectStorage.loadProject(id);
    if (project) tovixProjectStorage.saveProjects([{ ...project, name, renamed: true }]);
    return refreshFilms();
  }
  useProjectsAndJobs.setState(({ projects }) => ({
    projects: projects.map((project) => (project.id === id ? { ...project, name } : project)),
  }));
  await desktopBridge()
    ?.renameProject(id, name)
    .catch(() => false);
  await refreshProjects();
};
