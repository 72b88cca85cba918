import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { onJobEnded } from '../projects/jobs/job-actions.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { madeFilmOf } from './made-films.ts';
import { pollCloudJob } from './poll-job.ts';
import { useMediaPool } from './project.ts';
import { beginRun, isRunning, useMediaPoolRun } from './run.ts';
import { QUEUED_PCT } from './run-progress.ts';
import { keepFilm } from './saving.ts';

/** Follows a project's film that was on its way when Tovix was closed. */
export const watchAgain = (id: string, project: MediaPoolProject): void => {
  const { awaitedJobId: jobId, name = '', failure } = project;
  const { projectId } = useMediaPoolRun.getState();
  // It still goes up: nothing has gone wrong.
  if (isRunning() && projectId === id) useMediaPool.setState({ error: null });
  // One film is followed at a time.
  if (!jobId || failure || isRunning()) return;
  beginRun(id, name);
  useMediaPoolRun.setState({ jobId, phase: 'queued', progress: QUEUED_PCT, stage: 'Starting' });
  const settings = useProjectsAndJobs.getState().jobs.find((job) => job.jobId === jobId)?.settings;
  void pollCloudJob(jobId, madeFilmOf({ jobId, settings: settings ?? {} }, project));
};

/** The film of the open project may have waited until another was made. */
export const followNextFilm = (): (() => void) =>
  useMediaPoolRun.subscribe(({ status }) => {
    if (status !== 'done' && status !== 'error') return;
    const { id } = useMediaPool.getState();
    const project = useProjectsAndJobs.getState().projects.find((project) => project.id === id);
    if (id && project && project.type === undefined) watchAgain(id, project);
  });

/** A film that its user gave up, wherever that was, is not awaited any more. */
export const forgetEndedJobs = (): (() => void) =>
  onJobEnded((jobId) => {
    const projects: MediaPoolProject[] = useProjectsAndJobs
      .getState()
      .projects.filter((project) => project.type === undefined);
    const awaiting = projects.find(({ awaitedJobId }) => awaitedJobId === jobId);
    if (awaiting?.id) void keepFilm(awaiting.id, { awaitedJobId: null, failure: null });
  });
