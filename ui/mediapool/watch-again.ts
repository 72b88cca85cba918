import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { onJobEnded } from '../projects/jobs/job-actions.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { madeFilmOf } from './made-films.ts';
import { pollCloudJob } from './poll-job.ts';
import { useMediaPool } from './project.ts';
import { beginRun, isRunning, useMediaPoolRun } from './run.ts';
import { QUEUED_PCT } from './run-progress.ts';
import { keepFilm } from './saving.ts';

const awaitingProject = (id: string | null): MediaPoolProject | undefined => {
  const project = useProjectsAndJobs.getState().projects.find((project) => project.id === id);
  if (!project || project.type !== undefined) return undefined;
  const { awaitedJobId, failure }: MediaPoolProject = project;
  return awaitedJobId && !failure ? project : undefined;
};

/** While the footage of another goes up, nobody follows the open project's film: it is taken as it is listed. */
const takeListedFilm = (): void => {
  const { id } = useMediaPool.getState();
  const run = useMediaPoolRun.getState();
  const isBehindUpload = isRunning() && !run.jobId && run.projectId !== id;
  const cloudJobId = isBehindUpload && awaitingProject(id)?.awaitedJobId;
  const job = useProjectsAndJobs.getState().jobs.find(({ jobId }) => jobId === cloudJobId);
  if (!id || !cloudJobId || job?.status !== 'done' || !job.resultUrl) return;
  void keepFilm(id, { cloudJobId, outputPath: job.resultUrl, awaitedJobId: null });
  useMediaPool.setState({ earlierFilm: null, showsResult: true });
};

/** Follows a project's film that was on its way when Tovix was closed, or another was opened. */
export const watchAgain = (id: string, project: MediaPoolProject): void => {
  const { awaitedJobId: jobId, name = '', failure } = project;
  const run = useMediaPoolRun.getState();
  // It still goes up: nothing has gone wrong.
  const isFollowed = isRunning() && run.projectId === id;
  if (isFollowed) useMediaPool.setState({ error: null });
  if (isFollowed || !jobId || failure) return;
  // One film is followed at a time. The service goes on with another by itself, an upload does not.
  if (isRunning() && !run.jobId) {
    takeListedFilm();
    return;
  }
  beginRun(id, name);
  useMediaPoolRun.setState({ jobId, phase: 'queued', progress: QUEUED_PCT, stage: 'Starting' });
  const settings = useProjectsAndJobs.getState().jobs.find((job) => job.jobId === jobId)?.settings;
  void pollCloudJob(jobId, madeFilmOf({ jobId, settings: settings ?? {} }, project));
};

/** The open project's film comes first; those that gave way to it have their turn after it. */
export const followNextFilm = (): (() => void) => {
  const gaveWay = new Set<string>();
  const stopReading = useProjectsAndJobs.subscribe(({ jobs }, before) => {
    if (jobs !== before.jobs) takeListedFilm();
  });
  const stopFollowing = useMediaPoolRun.subscribe(({ status, jobId, projectId }, before) => {
    if (status === before.status && jobId === before.jobId) return;
    if (
      status === 'processing' &&
      before.jobId &&
      before.projectId &&
      before.projectId !== projectId
    )
      gaveWay.add(before.projectId);
    // Its footage goes up, or its job is noted next.
    if (status === 'processing' && !jobId) return;
    const { id: open } = useMediaPool.getState();
    // A film that has ended stays told until its project is looked at.
    for (const id of [open, ...(status === 'idle' ? gaveWay : [])]) {
      const project = id === before.projectId ? undefined : awaitingProject(id);
      if (!id || !project) continue;
      gaveWay.delete(id);
      return watchAgain(id, project);
    }
  });
  return () => {
    stopReading();
    stopFollowing();
  };
};

/** A film that its user gave up, wherever that was, is not awaited any more. */
export const forgetEndedJobs = (): (() => void) =>
  onJobEnded((jobId) => {
    const projects: MediaPoolProject[] = useProjectsAndJobs
      .getState()
      .projects.filter((project) => project.type === undefined);
    const awaiting = projects.find(({ awaitedJobId }) => awaitedJobId === jobId);
    if (awaiting?.id) void keepFilm(awaiting.id, { awaitedJobId: null, failure: null });
  });
