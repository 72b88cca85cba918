import type { Review } from '../../../common/films/review.ts';
import { desktopBridge } from '../../bridge.ts';
import { type CloudJob, cancelCloudJob, getJob } from '../../service/jobs.ts';
import type { ApiError } from '../../service/request.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';

/** Follows a submitted film until the service has laid it out. */

const FIRST_LOOK_MS = 500;
const LOOK_EVERY_MS = 4000;

export interface JobNews {
  /** Whether the job's files are on their way from this page. */
  isUploading: () => boolean;
  /** How far the service is. */
  onProgress: (progress: { phase: 'upload' | 'analysis'; stage: string }) => void;
  /** Answers once the page may show the film without waiting for anything. */
  prepare: (review: Review) => Promise<void>;
  onReview: (review: Review) => void;
  /** The job ended without a film; empty when somebody cancelled it. */
  onEnd: (error: string) => void;
}

const INTERRUPTED = 'The upload was interrupted.';
const GONE = 'The service no longer has this film.';

const stageOf = ({ progress = 0 }: CloudJob): string => {
  if (progress < 48) return 'Watching the footage…';
  return progress < 82 ? 'Understanding every moment…' : 'Laying out the story…';
};

const fetchReview = async (url: string): Promise<Review | null> => {
  const answer = await desktopBridge()?.fetchJson(url);
  return answer?.ok ? ((answer.data as Review | null) ?? null) : null;
};

export const watchJob = (jobId: string, news: JobNews): (() => void) => {
  let isWatching = true;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const stop = () => {
    isWatching = false;
    clearTimeout(timer);
  };

  const end = (error: string) => {
    stop();
    news.onEnd(error);
  };

  const look = async (): Promise<void> => {
    // Asked before the answer: a job may be submitted while that is on its way.
    const isUploading = news.isUploading();
    try {
      const job = await getJob(jobId);
      if (!isWatching) return;
      if (job.status === 'cancelled') return end(job.uploadsComplete ? '' : INTERRUPTED);
      if (job.status === 'error')
        return end(
          sanitizeErrorMessage(job.errorMessage || 'Something went wrong. Please try again.'),
        );
      if (!job.uploadsComplete && !isUploading) {
        // The page that brought the files is gone, and its own cancelling did not arrive.
        void cancelCloudJob(jobId, { origin: 'upload_error', reasonCode: 'upload_abandoned' });
        return end(INTERRUPTED);
      }
      news.onProgress(
        job.uploadsComplete
          ? { phase: 'analysis', stage: stageOf(job) }
          : { phase: 'upload', stage: 'Preparing and uploading…' },
      );
      if (job.status === 'done' && job.selectedClipsUrl) {
        const review = await fetchReview(job.selectedClipsUrl);
        if (review) await news.prepare(review);
        if (!isWatching) return;
        if (review) {
          stop();
          return news.onReview(review);
        }
      }
    } catch (error) {
      // A deleted job never answers again; everything else may pass.
      if (isWatching && (error as Partial<ApiError>).status === 404) return end(GONE);
    }
    if (isWatching) timer = setTimeout(look, LOOK_EVERY_MS);
  };

  timer = setTimeout(look, FIRST_LOOK_MS);
  return stop;
};
