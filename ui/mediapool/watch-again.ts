import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { onJobEnded } from '../projects/jobs/job-actions.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { madeFilmOf } from './made-films.ts';
import { pollCloudJob } from './poll-job.ts';
import { beginRun, isRunning, useMediaPoolRun } from './run.ts';
import { QUEUED_PCT } from './run-progress.ts';
import { keepFilm } from './saving.ts';

/** For a project that is opened: its film may have been on its way when Tovix was closed, or failed. */
export const watchAgain = (id: string, project: MediaPoolProject): void => {
  const { awaitedJobId: jobId, name = '', failure } = project;
  // It is on screen now.
  if (failure) void keepFilm(id, { failure: null });
  // One film is followed at a time.
  if (!jobId || isRunning()) return;
  beginRun(id, name);
  useMediaPoolRun.setState({ jobId, phase: 'queued', progress: QUEUED_PCT, stage: 'Starting' });
  const settings = useProjectsAndJobs.getState().jobs.find((job) => job.jobId === jobId)?.settings;
  void pollCloudJob(jobId, madeFilmOf({ jobId, settings: settings ?? {} }, project));
};

/** A film that its user gave up, wherever that was, is not awaited any more. */
export const forgetEndedJobs = (): (() => void) =>
  onJobEnded((jobId) => {
    const projects: MediaPoolProject[] = useProjectsAndJobs
      .getState()
      .projects.filter((project) => project.type === undefined);
    const awaiting = projects.find(({ awaitedJobId }) => awaitedJobId === jobId);
    if (awaiting?.id) void keepFilm(awaiting.id, { awaitedJobId: null });
  });
