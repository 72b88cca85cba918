import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import type { CloudJob } from '../service/jobs.ts';
import { isWebAddress } from '../shared/local-film.ts';
import { useMediaPool } from './project.ts';

/** The cloud job of the open project's last film. */
export const useFilmJob = (): CloudJob | null => {
  const cloudJobId = useMediaPool((project) => project.cloudJobId);
  return useProjectsAndJobs(({ jobs }) => jobs.find(({ jobId }) => jobId === cloudJobId) ?? null);
};

/** Where the open project's last film is; the service's stored address would soon lead nowhere. */
export const useLastFilm = (): string | null => {
  const stored = useMediaPool(({ outputPath }) => outputPath);
  const job = useFilmJob();
  return isWebAddress(stored) ? (job?.resultUrl ?? stored) : stored;
};
