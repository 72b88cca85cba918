/*
 * Turns HTTP requests about jobs into changes of job records and stored upload files. A job takes
 * files while its status is awaiting_upload; submitting it checks that they arrived, sets it to
 * queued and hands it to the runner. Handlers that take a job id look the job up together with the
 * account, so an id of another account is refused like an unknown one. The handlers share one set
 * of upload leases: creating a job, asking for a slot and heartbeats renew them, and reading jobs
 * is what ends uploads whose lease ran out.
 */
import { isRecord } from '../../common/record.ts';
import type { Holds } from '../control/holds.ts';
import {
  type Fields,
  fieldsOf,
  finite,
  listField,
  optionalText,
  recordOf,
  textField,
} from '../requests/fields.ts';
import { refuse } from '../requests/refusal.ts';
import type { Route } from '../requests/router.ts';
import type { Files } from '../storage/files.ts';
import { newId } from '../storage/records.ts';
import {
  BLANK_JOB,
  type Job,
  logKey,
  measuresKey,
  newestFirst,
  RESULT_FILES,
  resultKey,
  type Upload,
  uploadKey,
} from './job.ts';
import { createJobList, givenOf } from './job-list.ts';
import type { Jobs } from './jobs.ts';
import { createUploadLeases } from './upload-leases.ts';

const MOST_FILES = 5000;

const uploadsOf = (body: Fields): Upload[] => {
  const uploads = listField(body, 'files', MOST_FILES).map((entry) => {
    const file = fieldsOf(entry);
    // A size that is missing, not a number or not finite is kept as 0 rather than refused.
    return { filename: textField(file, 'filename', 255), size: finite(file.size) ?? 0 };
  });
  // Names are compared in lower case, so "Clip.mov" and "clip.mov" leave a set of 1 for 2 uploads
  // and the job is refused.
  if (new Set(uploads.map(({ filename }) => filename.toLowerCase())).size < uploads.length)
    refuse(422, 'Two files of a job have the same name.');
  return uploads;
};

/** How clients create jobs, bring their files and follow them. */
export const jobRoutes = (jobs: Jobs, files: Files, holds: Holds): Route[] => {
  const { records, owned } = jobs;

  // While a job is processing, the progress told is capped by the hold: a record at 60 with a
  // furthest of 40 is shown as 40. In other states the recorded number is told as it is.
  const progressOf = ({ status, progress }: Job): number =>
    status === 'processing' ? Math.min(progress, holds.furthest('jobs')) : progress;

  // Results are spread flat into the answer, one key for each result name with its address as the
  // value. A job that is cancelled after it was submitted still tells its uploads as complete,
  // because isSubmitted stays set.
  const stateOf = (job: Job) => ({
    jobId: job.id,
    name: job.name,
    status: job.status,
    createdAt: job.createdAt,
    uploadsComplete:
      job.isSubmitted || (job.status !== 'awaiting_upload' && job.status !== 'cancelled'),
    progress: progressOf(job),
    stage: job.stage,
    errorMessage: job.errorMessage || null,
    reviewCount: job.reviewRanges.length,
    reviewRanges: job.reviewRanges,
    ...Object.fromEntries(
      job.results.map((name) => [name, files.getUrl(resultKey(job.id, name), RESULT_FILES[name])]),
    ),
  });

  const view = (job: Job) => ({ ...stateOf(job), ...givenOf(job) });
  const listOf = createJobList(stateOf);

  // Kept in memory, with a count that begins at 0. After a restart no job has a lease, so a job
  // still awaiting files gets the full allowed silence from the start of the service before it
  // counts as abandoned.
  const leases = createUploadLeases();

  /** A client that was killed in the middle of an upload cannot cancel its job. */
  const endAbandoned = (): void => {
    // Goes through the jobs of all accounts, not only the caller's. The error it sets is lasting:
    // a later heartbeat renews the lease but not the status, and the upload slot refuses the job
    // from then on.
    for (const { id, status } of records.all())
      if (status === 'awaiting_upload' && leases.hasEnded(id))
        records.show(id, {
          status: 'error',
          errorMessage: 'The upload was interrupted. Generate again to send the rest.',
        });
  };

  // The position in job.uploads, not the filename, goes into the storage key. Reordering or
  // removing entries of that list would make stored files answer to the wrong names. Unlike the
  // check for duplicates, this match is exact in case.
  const placeOf = (job: Job, filename: string): number => {
    const place = job.uploads.findIndex((upload) => upload.filename === filename);
    return place >= 0 ? place : refuse(404, 'This job has no such file.');
  };

  // Spares a client from sending a file that an earlier job of the same account already holds. It
  // gives false, without touching storage, when the earlier job is unknown, belongs to another
  // account or has no file of that name.
  const reuseEarlier = async (from: Fields, owner: string, target: string): Promise<boolean> => {
    const earlier = records.get(optionalText(from, 'reuse_job_id'));
    const filename = optionalText(from, 'reuse_filename');
    const place = earlier?.uploads.findIndex((upload) => upload.filename === filename) ?? -1;
    if (!earlier || earlier.owner !== owner || place < 0) return false;
    const upload = uploadKey(earlier.id, place);
    // Whether the measures could be taken over does not matter for the answer; only the upload
    // itself decides it.
    await files.reuse(measuresKey(upload), measuresKey(target));
    return files.reuse(upload, target);
  };

  const checkArrival = async (job: Job, skipped: string[]): Promise<void> => {
    for (const [place, { filename }] of job.uploads.entries())
      if (!skipped.includes(filename) && !(await files.exists(uploadKey(job.id, place))))
        refuse(409, `${filename} has not arrived yet.`);
  };

  return [
    {
      method: 'POST',
      path: '/jobs/speed-probe',
      answer: ({ account }) => ({ url: files.putUrl(`probes/${account}`) }),
    },
    {
      method: 'GET',
      path: '/jobs',
      answer: ({ account }) => {
        endAbandoned();
        return listOf(newestFirst(records.all().filter(({ owner }) => owner === account)));
      },
    },
    {
      method: 'POST',
      path: '/jobs',
      answer: async ({ account, body }) => {
        const from = fieldsOf(body);
        const job: Job = {
          ...BLANK_JOB,
          id: newId('job'),
          owner: account,
          name: optionalText(from, 'name', 500) || BLANK_JOB.name,
          createdAt: new Date().toISOString(),
          settings: recordOf(from.settings),
          uploads: uploadsOf(from),
        };
        // Renewed before the record is saved. Without a lease the silence is counted from 0, so on
        // a service that has run for long enough, the next listing would end the new job as
        // interrupted.
        leases.renew(job.id);
        await records.save(job.id, job);
        return view(job);
      },
    },
    {
      method: 'GET',
      path: '/jobs/:id',
      answer: ({ account, params }) => {
        endAbandoned();
        return view(owned(params.id, account));
      },
    },
    {
      method: 'PATCH',
      path: '/jobs/:id',
      answer: async ({ account, params, body }) => {
        const job = owned(params.id, account);
        await records.update(job.id, { name: textField(fieldsOf(body), 'name', 500) });
        return view(owned(params.id, account));
      },
    },
    {
      method: 'DELETE',
      path: '/jobs/:id',
      answer: async ({ account, params }) => {
        const job = owned(params.id, account);
        // Stopped before the record and the folder go, so that the work is told to end before what
        // it reads and writes is removed.
        jobs.stop(job.id);
        await records.remove(job.id);
        await files.remove(`jobs/${job.id}`);
        return { ok: true };
      },
    },
    {
      method: 'POST',
      path: '/jobs/:id/upload-slot',
      answer: async ({ account, params, body }) => {
        const job = owned(params.id, account);
        if (job.status !== 'awaiting_upload') refuse(409, 'This job takes no more files.');
        leases.renew(job.id);
        const from = fieldsOf(body);
        const key = uploadKey(job.id, placeOf(job, textField(from, 'filename', 255)));
        // The address comes in either case; uploaded tells whether the earlier job's file took the
        // place of a new upload.
        return { url: files.putUrl(key), uploaded: await reuseEarlier(from, account, key) };
      },
    },
    {
      method: 'POST',
      path: '/jobs/:id/upload-heartbeat',
      answer: async ({ account, params, body }) => {
        const job = owned(params.id, account);
        leases.renew(job.id);
        // The body is optional: a heartbeat without a JSON object still renews the lease and just
        // logs nothing.
        if (isRecord(body)) await files.append(logKey(job.id, 'telemetry'), body);
        return { ok: true };
      },
    },
    {
      method: 'POST',
      path: '/jobs/:id/submit',
      answer: async ({ account, params, body }) => {
        const job = owned(params.id, account);
        // The default covers only a missing field. A null stays null and is refused with 400 as
        // not being a list.
        const { skippedSources = [] } = recordOf(body);
        const skipped = listField({ skippedSources }, 'skippedSources').map(String);
        if (job.status === 'awaiting_upload') await checkArrival(job, skipped);
        // The job may have been cancelled, or submitted twice, while the files were looked for.
        const { status } = owned(params.id, account);
        if (status === 'cancelled') refuse(409, 'This job was cancelled.');
        if (status === 'awaiting_upload') {
          // Saved as queued before begin is called, since openJobs also takes up queued records
          // when it opens. A repeated submit that finds the job queued or further along skips this
          // and gets the current state.
          await records.update(job.id, { status: 'queued', isSubmitted: true, skipped });
          jobs.begin(job.id);
        }
        return view(owned(params.id, account));
      },
    },
    {
      method: 'POST',
      path: '/jobs/:id/cancel',
      answer: async ({ account, params }) => {
        const job = owned(params.id, account);
        // A job that is done or failed keeps its status, and the caller simply gets it back
        // unchanged.
        if (job.status !== 'done' && job.status !== 'error')
          await jobs.force(job.id, { status: 'cancelled', stage: '' });
        return view(owned(params.id, account));
      },
    },
  ];
};
