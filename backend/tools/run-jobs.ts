import type { createSlots } from './slots.ts';

/**
 * Runs the jobs through the slots and waits until none works any more. After a failure the jobs that
 * have not begun are left out, and that failure is raised.
 */
export const runJobs = async <T>(
  inSlot: ReturnType<typeof createSlots>,
  jobs: (() => Promise<T>)[],
): Promise<T[]> => {
  const results: T[] = [];
  const failures: unknown[] = [];
  const run = async (job: () => Promise<T>, index: number) => {
    if (failures.length > 0) return;
    try {
      results[index] = await job();
    } catch (error) {
      failures.push(error);
    }
  };
  await Promise.all(jobs.map((job, index) => inSlot(() => run(job, index))));
  if (failures.length > 0) throw failures[0];
  return results;
};
