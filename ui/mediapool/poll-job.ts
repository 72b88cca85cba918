import type { MadeFilm } from '../../common/films/made-film.ts';
import { onJobEnded } from '../projects/jobs/job-actions.ts';
import { refreshJobs, useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { renderHdFromSpec, useHdRender } from '../projects/results/hd-render.ts';
import { type CloudJob, cancelCloudJob, getJob } from '../service/jobs.ts';
import type { ApiError } from '../service/request.ts';
import { pause } from '../shared/pause.ts';
import { sanitizeErrorMessage } from '../shared/sanitize-error-message.ts';
import { clearRun, endRun, failRun, INTERRUPTED, raiseProgress, useMediaPoolRun } from './run.ts';
import { HD_PCT, nextProgress, QUEUED_PCT, stageAt } from './run-progress.ts';
import { keepFilm, poolOf } from './saving.ts';

const POLL_MS = 5000;
const STEP_MS = 120;

const isWatched = (jobId: string): boolean => useMediaPoolRun.getState().jobId === jobId;

/** Puts what the service told at the job's place; a whole list that is on its way still counts. */
const noteJob = (told: CloudJob): void =>
  useProjectsAndJobs.setState(({ jobs }) => ({
    jobs: jobs.some(({ jobId }) => jobId === told.jobId)
      ? jobs.map((job) => (job.jobId === told.jobId ? { ...job, ...told } : job))
      : [told, ...jobs],
  }));

/** Moves the bar between what the service tells. */
const followProgress = (jobId: string) => {
  const startedAt = Date.now();
  let served = 0;
  let shown = QUEUED_PCT;
  const step = () => {
    if (!isWatched(jobId)) return clearInterval(timer);
    shown = nextProgress(shown, served, (Date.now() - startedAt) / 1000);
    raiseProgress(Math.round(shown * 10) / 10, stageAt(shown));
  };
  const timer = setInterval(step, STEP_MS);
  step();
  return {
    tell: (progress?: number) => {
      served = progress ?? served;
    },
    stop: () => clearInterval(timer),
  };
};

/** The HD film's path; without it the service's film must do. */
const renderHd = async (job: CloudJob, made: MadeFilm): Promise<string | null> => {
  raiseProgress(HD_PCT, 'Rendering HD');
  const stop = useHdRender.subscribe(({ jobId, pct }) => {
    if (jobId === job.jobId && isWatched(jobId))
      raiseProgress(HD_PCT + Math.round(pct * 0.04), 'Rendering HD');
  });
  const film = await renderHdFromSpec(job, made);
  stop();
  return film.ok ? film.outPath : null;
};

const finish = async (job: CloudJob, made: MadeFilm): Promise<void> => {
  const { projectId } = useMediaPoolRun.getState();
  // Its footage may have been found elsewhere since the upload.
  const now = projectId ? poolOf(projectId).madeFilms?.[job.jobId] : undefined;
  const film = await renderHd(job, now ?? made);
  if (!isWatched(job.jobId) || !projectId) return;
  const outputPath = film ?? job.resultUrl ?? null;
  const isKept = keepFilm(projectId, { cloudJobId: job.jobId, outputPath, awaitedJobId: null });
  endRun('done');
  await Promise.all([isKept, refreshJobs()]);
};

const FAILURES: Partial<Record<CloudJob['status'], string>> = {
  error: 'Server processing failed',
  cancelled: 'Project was cancelled',
};

/** A deleted job never answers again; any other silence may pass. */
const ask = (jobId: string): Promise<CloudJob | 'deleted' | null> =>
  getJob(jobId).catch(({ status }: Partial<ApiError>) => (status === 404 ? 'deleted' : null));

const follow = async (jobId: string, made: MadeFilm): Promise<void> => {
  const progress = followProgress(jobId);
  while (isWatched(jobId)) {
    const job = await ask(jobId);
    if (!isWatched(jobId)) return;
    if (job === 'deleted') return failRun('Project was cancelled');
    if (job) {
      noteJob(job);
      progress.tell(job.progress);
      if (job.status === 'done') {
        progress.stop();
        return finish(job, made);
      }
      if (job.uploadsComplete === false) {
        // Who brought the files is gone, and may not have ended it.
        const audit = { origin: 'upload_error', reasonCode: 'upload_abandoned' };
        if (job.status !== 'cancelled') void cancelCloudJob(jobId, audit);
        return failRun(INTERRUPTED);
      }
      const failure = FAILURES[job.status];
      if (failure) return failRun(sanitizeErrorMessage(job.errorMessage || failure));
    }
    await pause(POLL_MS);
  }
};

/** Follows the job of the run to its end, and makes its HD film. */
export const pollCloudJob = async (jobId: string, made: MadeFilm): Promise<void> => {
  const stopHearing = onJobEnded((ended) => {
    if (ended === jobId && isWatched(jobId)) clearRun();
  });
  await follow(jobId, made);
  stopHearing();
};
