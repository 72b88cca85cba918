import { join } from 'node:path';
import type { Holds } from '../control/holds.ts';
import { refusalFor } from '../requests/refusal.ts';
import { type Collection, openCollection, ownedIn } from '../storage/records.ts';
import { createTasks } from '../work/tasks.ts';
import { BLANK_JOB, type Job, type ResultName } from './job.ts';

/** Makes a film's documents from the uploads, telling how far it is. */
export type MakeJob = (
  job: Job,
  report: (progress: number, stage: string) => void,
  signal: AbortSignal,
) => Promise<ResultName[] | Pick<Job, 'results' | 'reviewRanges'>>;

export type Jobs = {
  records: Collection<Job>;
  /** The job, when it exists and is this account's. */
  owned(id: string | undefined, owner: string): Job;
  /** Makes the film once its turn comes. */
  begin(id: string): void;
  /** Ends what runs for the job. */
  stop(id: string): void;
  /** Ends what runs for the job and leaves it as told. */
  force(id: string, change: Partial<Job>): Promise<void>;
  close(): Promise<void>;
};

export const openJobs = async (dataFolder: string, make: MakeJob, holds: Holds): Promise<Jobs> => {
  const records = await openCollection<Job>(join(dataFolder, 'jobs'), BLANK_JOB);
  const permitted = holds.permitted('jobs');

  const tasks = createTasks({
    records,
    unfinished: ['queued', 'processing'],
    // A film of many hours holds up nobody else's.
    width: 4,
    permitted,
    run: async (id, signal) => {
      const job = records.get(id);
      if (!job) return;
      await records.update(id, {
        status: 'processing',
        progress: 1,
        stage: 'Preparing the footage',
      });
      const report = (exact: number, stage: string) => {
        const progress = Math.round(exact);
        if (!signal.aborted && records.get(id)?.progress !== progress)
          records.show(id, { progress, stage });
      };
      const made = await make(job, report, signal);
      const results = Array.isArray(made) ? { results: made } : made;
      await permitted(signal, 100);
      signal.throwIfAborted();
      await records.update(id, { status: 'done', progress: 100, stage: '', ...results });
    },
    fail: (id, error) => {
      console.error(`Job ${id} failed:`, error);
      const { message } = refusalFor(error, 'The work on it stopped halfway. Please try again.');
      records.show(id, { status: 'error', stage: '', errorMessage: message });
    },
  });

  return {
    records,
    owned: ownedIn(records, 'This job does not exist.'),
    begin: tasks.add,
    stop: tasks.cancel,
    force: (id, change) => {
      tasks.cancel(id);
      return records.update(id, change);
    },
    close: tasks.close,
  };
};
