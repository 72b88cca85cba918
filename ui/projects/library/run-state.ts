import type { ZazeRunState } from '../../../common/bridge/full-movie.ts';
import type { ChapterResult, StoredRunState } from '../../../common/projects/full-movie-project.ts';
import type { CloudJob } from '../../service/jobs.ts';

/** What a ceremony or a Multicam chapter knows of its film. */
export interface RunRecord {
  cloudJobId?: string | null;
  result?: ChapterResult | null;
  runState?: StoredRunState | null;
  hdOutPath?: string | null;
}

const READY: StoredRunState = { status: 'done', pct: 100, stage: 'Ready', error: null };
const SETUP: StoredRunState = { status: 'setup', pct: 0, stage: '', error: null };

const processing = (progress?: number): StoredRunState => ({
  status: 'processing',
  pct: Number(progress) || 0,
  stage: 'Processing',
  error: null,
});

/** Its page was left while the film was still on its way to the service. */
const INTERRUPTED: StoredRunState = {
  ...SETUP,
  status: 'error',
  error: 'The upload was interrupted. Try again, and generate the full movie to go on.',
};

/** Other cameras may have been chosen since: as finished, the cut could not be made anew of them. */
const finishedState = ({ result, runState }: RunRecord): StoredRunState =>
  result && runState?.status === 'setup' ? runState : READY;

const withoutJob = ({ result, cloudJobId, runState }: RunRecord): StoredRunState => {
  // Whoever made another cut in vain hears it, although the last good one is there.
  if (runState?.status === 'error') return runState;
  const isLast = Boolean(cloudJobId) && cloudJobId === result?.jobId;
  if (runState?.status === 'processing' && !isLast) return cloudJobId ? processing() : INTERRUPTED;
  if (result) return finishedState({ result, runState });
  return cloudJobId ? processing() : SETUP;
};

/** Brings a stored film up to what became of it meanwhile: the last good cut stays until its successor is there. */
export const runStateFromJob = <Film extends RunRecord>(
  film: Film,
  job: CloudJob | null,
  localRun?: ZazeRunState | null,
): Film => {
  if (localRun && localRun.status !== 'idle')
    return { ...film, runState: localRun, result: localRun.result ?? film.result ?? null };
  const { runState } = film;
  const madeFrom = runState?.madeFrom;
  const isOwn = film.result?.jobId === undefined || film.result.jobId === job?.jobId;
  const last = isOwn ? null : (film.result ?? null);
  switch (job?.status) {
    case 'done': {
      const { jobId = film.cloudJobId, resultUrl, timelineUrl, reviewCount, reviewRanges } = job;
      const known = last ? { madeFrom } : film.result;
      const video = resultUrl || known?.video;
      const xml = timelineUrl || known?.xml;
      const moments = reviewRanges && { reviewCount, reviewRanges };
      const result = { madeFrom, ...known, ...moments, cloud: true, jobId, video, xml };
      // The film in full quality is of the cut of before.
      const outdated = last && { hdOutPath: null };
      const state = last ? READY : finishedState(film);
      return { ...film, ...outdated, cloudJobId: jobId, result, runState: state };
    }
    case 'error': {
      const error = job.errorMessage || 'The cut did not finish';
      return { ...film, result: last, runState: { ...SETUP, status: 'error', error, madeFrom } };
    }
    // Whoever still brings its files says so himself.
    case 'awaiting_upload':
    case 'cancelled': {
      const wasLeft = runState?.status === 'processing' && job.uploadsComplete === false;
      const stopped = last ? READY : SETUP;
      return {
        ...film,
        cloudJobId: wasLeft ? null : (last?.jobId ?? null),
        result: last,
        runState: wasLeft ? INTERRUPTED : stopped,
      };
    }
    case 'queued':
    case 'processing':
    case 'uploading':
      return { ...film, result: last, runState: { ...processing(job.progress), madeFrom } };
    default:
      return { ...film, runState: withoutJob(film) };
  }
};
