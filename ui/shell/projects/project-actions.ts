import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { renameJob } from '../../projects/jobs/job-actions.ts';
import { refreshProjects, useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { refreshFilms } from './saved-films.ts';

/** What the lists do with the projects of this computer. */

const tellError = (message: string) => addToast({ message, type: 'error' });

const listFilms = (): ProjectIndexEntry[] =>
  tovixProjectStorage.available ? tovixProjectStorage.listProjects() : [];

const changeFilm = (change: () => void): void => {
  try {
    change();
  } catch {
    // The storage told the user.
  }
  refreshFilms();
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
