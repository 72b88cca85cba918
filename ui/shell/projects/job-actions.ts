/*
 * Cancels, deletes, renames and downloads cloud jobs, keeping the shared job list in step with the
 * service. Cancelling and deleting touch the list after the service was asked, while renaming
 * changes it at once and takes the change back on failure. Those three report trouble as a toast;
 * a download puts it in its result, for the caller to show.
 */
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
import { changeJobs, useProjectsAndJobs } from '../projects-and-jobs.ts';

/** What the lists do with the account's cloud jobs. */

const tellError = (error: unknown, otherwise: string): void => {
  const message = (error instanceof Error && error.message) || otherwise;
  addToast({ message, type: 'error' });
};

/**
 * Merges the given fields into the one job with this id; an id that is not listed changes no job.
 */
const changeJob = (jobId: string, change: Partial<CloudJob>): void =>
  changeJobs((jobs) => jobs.map((job) => (job.jobId === jobId ? { ...job, ...change } : job)));

export const cancelJob = async (jobId: string, audit?: AuditInfo): Promise<void> => {
  await cancelCloudJob(jobId, audit);
  // Only the service knows whether it heard it: out of reach it would go on and deliver the film.
  const job = await getJob(jobId).catch(() => null);
  if (job) changeJob(jobId, job);
  // Also true when the job could not be fetched, so silence from the service is told as a failure.
  if (job?.status !== 'cancelled')
    addToast({
      message: 'The job could not be cancelled. Check your connection and try again.',
      type: 'error',
    });
};

export const deleteJob = async (jobId: string, audit?: AuditInfo): Promise<void> => {
  try {
    await deleteCloudJob(jobId, audit);
    // Reached only if the service deleted the job; after an error the row stays.
    changeJobs((jobs) => jobs.filter((job) => job.jobId !== jobId));
  } catch (error) {
    tellError(error, 'Delete failed');
  }
};

export const renameJob = async (jobId: string, name: string): Promise<void> => {
  // Read before the new name is written, or there would be no old name to go back to.
  const before = useProjectsAndJobs.getState().jobs.find((job) => job.jobId === jobId);
  changeJob(jobId, { name });
  try {
    await renameCloudJob(jobId, name);
    // Written again because the list may have been replaced while the request was under way.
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

/** Asks where to, and saves the service's film there. */
export const downloadJob = async ({ resultUrl, name, settings }: CloudJob): Promise<SavedFile> => {
  if (!resultUrl) return { ok: false };
  const { weddingDate, mode } = settings ?? {};
  const label = mode === 'zaze' ? 'Ceremony' : 'Highlights';
  const suggestedName = `${deliveryName({ weddingDate, projectName: name, label })}.mp4`;
  try {
    const saved = await desktopBridge()?.downloadUrlToFile({ url: resultUrl, suggestedName });
    // Without a desktop bridge `saved` is undefined, which counts as not saved, with no error
    // text.
    return saved ?? { ok: false };
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : '' };
  }
};
