/*
 * Runs the watcher for interrupted reels against a faked service whose four jobs all wait for
 * their upload, and checks which of them it cancels. The jobs differ in what this computer knows
 * of them: one is still going up, two have a noted clip, and one has no note. The recorded calls
 * and the toast list show the outcome.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { refreshJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { noteReelClip, reelClipOf } from '../../projects/uploads/reel-clips.ts';
import { uploadAndQueueReel } from '../../projects/uploads/reel-upload.ts';
import { endInterruptedReels } from './interrupted-reels.ts';

afterEach(() => vi.unstubAllGlobals());

test('only a reel whose upload was cut off on this computer is ended, and its user is told', async () => {
  // Never settles, so job_1 is still going up when the watcher looks.
  const never = new Promise<never>(() => {});
  const page = openCloudPage({ makeProxy: () => never });
  const jobs = ['job_1', 'cut-off', 'submitted-since', 'of-another-computer'].map((jobId) => ({
    ...{ jobId, name: `Reel ${jobId}`, status: 'awaiting_upload' },
  }));
  page.answers = ({ method, path }) => {
    if (path === '/jobs' && method === 'GET') return jobs;
    // The list keeps saying awaiting_upload for this job, so it is the lookup before the cancel
    // that spares it.
    if (path === '/jobs/submitted-since') return { ...jobs[2], status: 'queued' };
    const job = jobs.find(({ jobId }) => path.startsWith(`/jobs/${jobId}`));
    if (job && path.endsWith('/cancel')) job.status = 'cancelled';
    return job;
  };
  const files = ['/a.mp4', '/b.mp4', '/c.mp4'];
  const selection = { files, dirs: [] };
  void uploadAndQueueReel({ templateId: 'party', projectName: 'Reel', selection });
  await vi.waitUntil(() => reelClipOf('job_1'));
  for (const jobId of ['cut-off', 'submitted-since']) noteReelClip(jobId, { path: '/a.mp4' });

  const stop = endInterruptedReels();
  await refreshJobs();
  await vi.waitUntil(() => useToastList.getState().length > 0);
  // Wakes the watcher once more: the job it has ended must not be cancelled twice.
  await refreshJobs();
  stop();
  const cancelled = page.calls.filter(({ path }) => path.endsWith('/cancel'));
  expect(cancelled.map(({ path }) => path)).toEqual(['/jobs/cut-off/cancel']);
  expect(useToastList.getState()).toMatchObject([
    { message: expect.stringContaining('“Reel cut-off” was interrupted') },
  ]);
});
