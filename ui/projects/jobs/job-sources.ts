import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { fullMovieOf } from '../../../common/projects/legacy-project.ts';
import { sourceFilesOf } from '../../../common/projects/source-files.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { tovixProjectStorage } from '../storage/tovix-project-storage.ts';
import { useProjectsAndJobs } from './projects-and-jobs.ts';

/** The files that a film must not replace where its user saves it. */

/** What some of this computer's highlights films are made of. */
export const savedFilmSources = async (
  isMeant: (film: ProjectIndexEntry) => boolean,
): Promise<string[]> => {
  if (!tovixProjectStorage.available) return [];
  // What cannot be read keeps no film from being saved.
  const films = await tovixProjectStorage.request({ op: 'list' }).catch(() => []);
  const load = ({ id }: ProjectIndexEntry) =>
    tovixProjectStorage.request({ op: 'load', id }).catch(() => null);
  return sourceFilesOf(await Promise.all(films.filter(isMeant).map(load)));
};

/** What a job's film is made of, as far as it is on this computer. */
export const jobSources = async ({ jobId, settings }: CloudJob): Promise<string[]> => {
  const { projects } = useProjectsAndJobs.getState();
  const own = projects.filter((project) =>
    [project.cloudJobId, fullMovieOf(project)?.cloudJobId].includes(jobId),
  );
  const ofFilms = await savedFilmSources(
    ({ cloudJobId, projectId }) => cloudJobId === jobId || projectId === settings?.clientProjectId,
  );
  return [...sourceFilesOf(own), ...ofFilms];
};
