import type { ZazeRunState } from '../../../common/bridge/full-movie.ts';
import type { ChapterResult, StoredRunState } from '../../../common/projects/full-movie-project.ts';
import type { CloudJob } from '../../service/jobs.ts';

/** What a ceremony or a live chapter knows of its film. */
export interface RunRecord {
  cloudJobId?: string | null;
  result?: ChapterResult | null;
  runState?: StoredRunState | null;
}

const READY: StoredRunState = { status: 'done', pct: 100, stage: 'Ready', error: null };
const SETUP: StoredRunState = { status: 'setup', pct: 0, stage: '', error: null };

const processing = (progress?: number): StoredRunState => ({
  status: 'processing',
  pct: Number(progress) || 0,
  stage: 'Processing',
  error: null,
});

/** A film without a job was still on its way there when its page was left. */
const INTERRUPTED: StoredRunState = {
  ...SETUP,
  status: 'error',
  error: 'The upload was interrupted. Try again to go on.',
};

const withoutJob = ({ result, cloudJobId, runState }: RunRecord): StoredRunState => {
  if (result) return READY;
  if (cloudJobId) return processing();
  return runState?.status === 'processing' ? INTERRUPTED : SETUP;
};

/** Brings a stored film up to what became of it meanwhile, here or at the service. */
export const runStateFromJob = <Film extends RunRecord>(
  film: Film,
  job: CloudJob | null,
  localRun?: ZazeRunState | null,
): Film => {
  if (localRun && localRun.status !== 'idle')
    return { ...film, runState: localRun, result: localRun.result ?? film.result ?? null };
  switch (job?.status) {
    case 'done': {
      const { jobId = film.cloudJobId, resultUrl, timelineUrl, reviewCount, reviewRanges } = job;
      const video = resultUrl || film.result?.video;
      const xml = timelineUrl || film.result?.xml;
      const moments = reviewRanges && { reviewCount, reviewRanges };
      const result = { ...film.result, ...moments, cloud: true, jobId, video, xml };
      return { ...film, cloudJobId: jobId, result, runState: READY };
    }
    case 'error': {
      const error = job.errorMessage || 'The cut did not finish';
      return { ...film, result: null, runState: { ...SETUP, status: 'error', error } };
    }
    // Whoever still brings its files says so himself.
    case 'awaiting_upload':
    case 'cancelled': {
      const { result, runState } = film;
      // A cut that was there before this job is still the film.
      if (result?.jobId && result.jobId !== job.jobId)
        return { ...film, cloudJobId: result.jobId, runState: READY };
      const wasLeft = runState?.status === 'processing' && job.uploadsComplete === false;
      const stopped = wasLeft ? INTERRUPTED : SETUP;
      return { ...film, cloudJobId: null, result: null, runState: stopped };
    }
    case 'queued':
    case 'processing':
    case 'uploading':
      return { ...film, result: null, runState: processing(job.progress) };
    default:
      return { ...film, runState: withoutJob(film) };
  }
};
