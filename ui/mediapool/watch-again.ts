import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { madeFilmOf } from './made-films.ts';
import { pollCloudJob } from './poll-job.ts';
import { beginRun, isRunning, useMediaPoolRun } from './run.ts';
import { QUEUED_PCT } from './run-progress.ts';

/** Follows a project's film that was on its way when Tovix was closed. */
export const watchAgain = (id: string, project: MediaPoolProject): void => {
  const { awaitedJobId: jobId, name = '' } = project;
  // One film is followed at a time.
  if (!jobId || isRunning()) return;
  beginRun(id, name);
  useMediaPoolRun.setState({ jobId, phase: 'queued', progress: QUEUED_PCT, stage: 'Starting' });
  const settings = useProjectsAndJobs.getState().jobs.find((job) => job.jobId === jobId)?.settings;
  void pollCloudJob(jobId, madeFilmOf({ jobId, settings: settings ?? {} }, project));
};
