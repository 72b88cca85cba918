import { addToast } from '../../kit/toasts.tsx';
import { refreshJobs, useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { isInterruptedReel } from '../../projects/uploads/reel-upload.ts';
import { type CloudJob, cancelCloudJob, getJob } from '../../service/jobs.ts';

const ABANDONED = { origin: 'upload_error', reasonCode: 'upload_abandoned' };

/** Footage stops going up when Tovix or its sign-in ends: the reel would stay at "Uploading…". */
export const endInterruptedReels = (): (() => void) => {
  const ending = new Set<string>();

  const end = async ({ jobId, name }: CloudJob): Promise<void> => {
    ending.add(jobId);
    // The list may be older than the end of the upload.
    const job = await getJob(jobId).catch(() => null);
    const isEnded = job && isInterruptedReel(job) && (await cancelCloudJob(jobId, ABANDONED));
    if (!isEnded) {
      ending.delete(jobId);
      return;
    }
    addToast({
      message: `The upload of “${name}” was interrupted. Generate it again under Reels.`,
      type: 'error',
      durationMs: Infinity,
    });
    await refreshJobs();
  };

  const look = (): void => {
    for (const job of useProjectsAndJobs.getState().jobs)
      if (isInterruptedReel(job) && !ending.has(job.jobId)) void end(job);
  };
  look();
  return useProjectsAndJobs.subscribe(look);
};
