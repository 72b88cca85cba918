import type { CloudJob } from '../../service/jobs.ts';
import { useProjectsAndJobs } from '../projects-and-jobs.ts';
import { isWebAddress } from '../projects-list/local-film.ts';
import { useClassicProject } from './classic-project.ts';

/** The cloud job of the open project's last film. */
export const useClassicJob = (): CloudJob | null => {
  const cloudJobId = useClassicProject((project) => project.cloudJobId);
  return useProjectsAndJobs(({ jobs }) => jobs.find(({ jobId }) => jobId === cloudJobId) ?? null);
};

/** Where the open project's last film is; the service's stored address would soon lead nowhere. */
export const useLastFilm = (): string | null => {
  const stored = useClassicProject(({ outputPath }) => outputPath);
  const job = useClassicJob();
  return isWebAddress(stored) ? (job?.resultUrl ?? stored) : stored;
};
