import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { renameJob } from '../../projects/jobs/job-actions.ts';
import { refreshProjects, useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { changeFilms, refreshFilms, useSavedFilms } from './saved-films.ts';

/** What the lists do with the projects of this computer. */

const tellError = (message: string) => addToast({ message, type: 'error' });

const renameFilm = async (id: string, name: string): Promise<void> => {
  changeFilms((films) => films.map((film) => (film.id === id ? { ...film, name } : film)));
  try {
    await tovixProjectStorage.request({ op: 'rename', id, name });
  } catch {
    // The storage told the user.
  }
  await refreshFilms();
};

const renameOther = async (id: string, name: string): Promise<void> => {
  useProjectsAndJobs.setState(({ projects }) => ({
    projects: projects.map((project) => (project.id === id ? { ...project, name } : project)),
  }));
  const isRenamed = await desktopBridge()
    ?.renameProject(id, name)
    .catch(() => false);
  await refreshProjects();
  if (!isRenamed) tellError('Rename failed');
};

const isPool = ({ type }: LegacyProject): boolean => type === undefined;

/** The project of a job's film is called as the job is, wherever one reads its name. */
export const renameFilmOfJob = async (jobId: string, name: string): Promise<void> => {
  if (!(await renameJob(jobId, name))) return;
  const film = useSavedFilms.getState().films.find(({ cloudJobId }) => cloudJobId === jobId);
  if (film) return renameFilm(film.id, name);
  const { projects } = useProjectsAndJobs.getState();
  const pool = projects.find(
    (project) =>
      project.type === undefined && [project.cloudJobId, project.awaitedJobId].includes(jobId),
  );
  if (pool?.id) await renameOther(pool.id, name);
};

export const renameProject = async (id: string, name: string): Promise<void> => {
  const { projects, jobsLoaded, areJobsUnheard } = useProjectsAndJobs.getState();
  const film = useSavedFilms.getState().films.find((film) => film.id === id);
  const { cloudJobId } = film ?? projects.filter(isPool).find((pool) => pool.id === id) ?? {};
  // Listed without its job until the service tells its jobs, which would bring the old name back.
  if (cloudJobId && (!jobsLoaded || areJobsUnheard)) return renameFilmOfJob(cloudJobId, name);
  return film ? renameFilm(id, name) : renameOther(id, name);
};
