import { errorMessage } from '../../../common/coded-error.ts';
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
import { isAnswer } from '../uploads/patient-call.ts';
import { jobSources } from './job-sources.ts';
import { changeJobs, holdJobs, listJob, useProjectsAndJobs } from './projects-and-jobs.ts';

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

/** What the service answered; a line that failed says nothing that its user could read. */
const reasonOf = (error: unknown): string =>
  isAnswer(error) ? errorMessage(error) : 'Check your connection and try again.';

const jobOf = (jobId: string): CloudJob | undefined =>
  useProjectsAndJobs.getState().jobs.find((job) => job.jobId === jobId);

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

/** What somebody deletes. */
export interface Deletion {
  /** As its row calls it; its jobs may be called otherwise, such as after a chapter. */
  name: string;
  audit?: AuditInfo;
}

/**
 * Gone from the list at once; what the service keeps is back there, its user knows why, and false is
 * answered.
 */
export const deleteJobs = async (jobIds: string[], { name, audit }: Deletion): Promise<boolean> => {
  const jobs = jobIds.map(jobOf);
  const without = (gone: string[]) => (all: CloudJob[]) =>
    all.filter(({ jobId }) => !gone.includes(jobId));
  const letGo = holdJobs(without(jobIds));
  for (const [place, jobId] of jobIds.entries()) {
    try {
      await deleteCloudJob(jobId, audit).catch((error) => {
        // It was asked for twice, or its first answer was lost.
        if (error.status !== 404) throw error;
      });
      changeJobs(without([jobId]));
      tellEnded(jobId);
    } catch (error) {
      letGo();
      for (const job of jobs.slice(place)) if (job) listJob(job);
      const film = name ? `“${name}”` : 'The film';
      addToast({ message: `${film} could not be deleted. ${reasonOf(error)}`, type: 'error' });
      return false;
    }
  }
  letGo();
  return true;
};

/** What its user called each job last: an earlier name may still be on its way. */
const newNames = new Map<string, string>();

/** Answers whether the job is called so now. */
export const renameJob = async (jobId: string, name: string): Promise<boolean> => {
  const before = jobOf(jobId)?.name;
  newNames.set(jobId, name);
  const isLast = () => newNames.get(jobId) === name;
  const letGo = holdJobs((jobs) =>
    jobs.map((job) => (job.jobId === jobId && isLast() ? { ...job, name } : job)),
  );
  try {
    await renameCloudJob(jobId, name);
    if (isLast()) changeJob(jobId, { name });
    return isLast();
  } catch (error) {
    if (!isLast()) return false;
    changeJob(jobId, { name: before });
    addToast({ message: `Rename failed: ${reasonOf(error)}`, type: 'error' });
    return false;
  } finally {
    letGo();
  }
};

export interface SavedFile {
  ok: boolean;
  path?: string;
  error?: string;
  cancelled?: boolean;
}

/** Asks where to, and saves a film of the service there; `sources`: what it is made of. */
export const downloadFilm = async (
  url: string,
  name: string,
  sources: string[],
): Promise<SavedFile> => {
  try {
    const film = { url, sources, suggestedName: `${name}.mp4` };
    return (await desktopBridge()?.downloadUrlToFile(film)) ?? { ok: false };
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
  job.resultUrl
    ? downloadFilm(job.resultUrl, jobFilmName(job), await jobSources(job))
    : { ok: false };
