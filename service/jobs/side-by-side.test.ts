/*
 * Runs a job that does not end by itself beside one that ends at once, and checks that the second
 * is done while the first is still processing.
 */
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { createHolds } from '../control/holds.ts';
import { openCollection } from '../storage/records.ts';
import { openJobs } from './jobs.ts';

test("a film that takes hours holds up nobody else's", async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tovix-jobs-'));
  // Saved before openJobs opens the same folder, which takes up the queued records it finds; the
  // test never calls begin.
  const waiting = await openCollection<{ id: string; status: string }>(join(folder, 'jobs'));
  for (const id of ['job_long', 'job_short']) await waiting.save(id, { id, status: 'queued' });
  // The long job settles only through its abort signal.
  const make = (job: { id: string }, _report: unknown, signal: AbortSignal) =>
    job.id === 'job_short'
      ? Promise.resolve([])
      : new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject()));
  const jobs = await openJobs(folder, make, createHolds());
  await expect.poll(() => jobs.records.get('job_short')?.status).toBe('done');
  expect(jobs.records.get('job_long')?.status).toBe('processing');
  await jobs.close();
  removeFolder(folder);
});
