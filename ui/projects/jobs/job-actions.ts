import { deliveryName } from '../../../common/delivery-name.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import {
  type CloudJob,
  cancelCloudJob,
  deleteCloudJob,
  getJob,
  renameCloudJob,
} from '../../service/jobs.ts';
import type { AuditInfo } from '../../service/request.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { changeJobs, useProjectsAndJobs } from './projects-and-jobs.ts';

/** What the lists do with the account's cloud jobs. */

const hearers = new Set<(jobId: string) => void>();

/** For whoever watches a job: its user ended it here. */
export const onJobEnded = (hear: (jobId: string) => void): (() => void) => {
  hearers.add(hear);
  return () => hearers.delete(hear);
};

const tellEnded = (jobId: string): void => {
  for (const hear of hearers) hear(jobId);
};

const tellError = (error: unknown, otherwise: string): void => {
  const message = (error instanceof Error && error.message) || otherwise;
  addToast({ message, type: 'error' });
};

const changeJob = (jobId: string, change: Partial<CloudJob>): void =>
  changeJobs((jobs) => jobs.map((job) => (job.jobId === jobId ? { ...job, ...change } : job)));

/** Answers whether the job is cancelled. */
export const cancelJob = async (jobId: string, audit?: AuditInfo): Promise<boolean> => {
  await cancelCloudJob(jobId, audit);
  // Only the service knows whether it heard it: out of reach it would go on and deliver the film.
  // A job that somebody has deleted meanwhile is as good as cancelled.
  const job = await getJob(jobId).catch(({ status }): Partial<CloudJob> | null =>
    status === 404 ? { status: 'cancelled' } : null,
  );
  if (job) changeJob(jobId, job);
  if (job?.status === 'cancelled') {
    tellEnded(jobId);
    return true;
  }
  addToast({
    message: 'The job could not be cancelled. Check your connection and try again.',
    type: 'error',
  });
  return false;
};

export const deleteJob = async (jobId: string, audit?: AuditInfo): Promise<void> => {
  try {
    await deleteCloudJob(jobId, audit);
    tellEnded(jobId);
    changeJobs((jobs) => jobs.filter((job) => job.jobId !== jobId));
  } catch (error) {
    const { name } = useProjectsAndJobs.getState().jobs.find((job) => job.jobId === jobId) ?? {};
    const reason = error instanceof Error ? ` ${sanitizeErrorMessage(error.message)}` : '';
    tellError(null, `${name ? `“${name}”` : 'The film'} could not be deleted.${reason}`);
  }
};

export const renameJob = async (jobId: string, name: string): Promise<void> => {
  const before = useProjectsAndJobs.getState().jobs.find((job) => job.jobId === jobId);
  changeJob(jobId, { name });
  try {
    await renameCloudJob(jobId, name);
    changeJob(jobId, { name });
  } catch (error) {
    if (before) changeJob(jobId, { name: before.name });
    tellError(error, 'Rename failed');
  }
};

export interface SavedFile {
  ok: boolean;
  path?: string;
  error?: string;
  cancelled?: boolean;
}

/** Asks where to, and saves a film of the service there. */
export const downloadFilm = async (url: string, name: string): Promise<SavedFile> => {
  try {
    const suggestedName = `${name}.mp4`;
    return (await desktopBridge()?.downloadUrlToFile({ url, suggestedName })) ?? { ok: false };
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : '' };
  }
};

/** What a job's film is called when it is handed over. */
export const jobFilmName = (
  { name, settings }: Partial<CloudJob>,
  paths: string[] = [],
): string => {
  const { weddingDate, mode } = settings ?? {};
  const label = mode === 'zaze' ? 'Ceremony' : 'Highlights';
  return deliveryName({ weddingDate, projectName: name, paths, label });
};

export const downloadJob = async (job: CloudJob): Promise<SavedFile> =>
  job.resultUrl ? downloadFilm(job.resultUrl, jobFilmName(job)) : { ok: false };
