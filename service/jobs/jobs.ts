import { join } from 'node:path';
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
import { refusalFor, refuse } from '../requests/refusal.ts';
import type { Route } from '../requests/router.ts';
import type { Files } from '../storage/files.ts';
import { type Collection, newId, openCollection, ownedIn } from '../storage/records.ts';
import { createTasks } from '../work/tasks.ts';
import { createJobList, givenOf } from './job-list.ts';
import { createUploadLeases } from './upload-leases.ts';

export const JOB_STATUSES = [
  'awaiting_upload',
  'queued',
  'processing',
  'done',
  'error',
  'cancelled',
] as const;

/** The documents and films a finished job may have, by the name of their address. */
export const RESULT_FILES = {
  resultUrl: 'film.mp4',
  selectedClipsUrl: 'selection.json',
  renderSpecUrl: 'render-plan.json',
  edlUrl: 'cuts.json',
  syncUrl: 'sync.json',
  timelineUrl: 'timeline.json',
} as const;

export type ResultName = keyof typeof RESULT_FILES;

/** `size` is that of the original, though a far smaller copy may be what arrives. */
export type Upload = { filename: string; size: number };

export type Job = {
  id: string;
  owner: string;
  name: string;
  createdAt: string;
  status: (typeof JOB_STATUSES)[number];
  settings: Fields;
  /** In the order of the creation call; a file is stored under its place in this list. */
  uploads: Upload[];
  skipped: string[];
  /** Its client gives signs of life while it uploads. */
  isLeased: boolean;
  /** Every file has arrived; a cancelled job alone does not tell by its status. */
  isSubmitted: boolean;
  progress: number;
  stage: string;
  errorMessage: string;
  results: ResultName[];
};

const BLANK_JOB: Omit<Job, 'id'> = {
  owner: '',
  name: 'Untitled',
  createdAt: '',
  status: 'awaiting_upload',
  settings: {},
  uploads: [],
  skipped: [],
  isLeased: false,
  isSubmitted: false,
  progress: 0,
  stage: '',
  errorMessage: '',
  results: [],
};

export type Jobs = {
  records: Collection<Job>;
  /** The job, when it exists and is this account's. */
  owned(id: string | undefined, owner: string): Job;
  /** Ends what runs for the job and leaves it as told. */
  force(id: string, change: Partial<Job>): Promise<void>;
  routes: Route[];
  close(): Promise<void>;
};

/** Makes the film's documents from the uploads, telling how far it is. */
export type MakeJob = (
  job: Job,
  report: (progress: number, stage: string) => void,
  signal: AbortSignal,
) => Promise<ResultName[]>;

export const uploadKey = (job: string, place: number): string => `jobs/${job}/upload-${place}`;
/** What was measured of an upload lies beside it. */
export const measuresKey = (upload: string): string => `${upload}.measures`;
export const resultKey = (job: string, name: ResultName): string =>
  `jobs/${job}/${RESULT_FILES[name]}`;

/** What the application tells about a job, a line for each message. */
export const JOB_LOGS = ['telemetry', 'feedback', 'usage'] as const;
export const logKey = (job: string, log: (typeof JOB_LOGS)[number]): string =>
  `jobs/${job}/${log}.jsonl`;

export const newestFirst = (jobs: Job[]): Job[] =>
  jobs.toReversed().sort((a, b) => b.createdAt.localeCompare(a.createdAt));

const MOST_FILES = 5000;

const uploadsOf = (body: Fields): Upload[] => {
  const uploads = listField(body, 'files', MOST_FILES).map((entry) => {
    const file = fieldsOf(entry);
    return { filename: textField(file, 'filename', 255), size: finite(file.size) ?? 0 };
  });
  if (new Set(uploads.map(({ filename }) => filename.toLowerCase())).size < uploads.length)
    refuse(422, 'Two files of a job have the same name.');
  return uploads;
};

export const openJobs = async (
  dataFolder: string,
  files: Files,
  make: MakeJob,
  holds: Holds,
): Promise<Jobs> => {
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
      const results = await make(job, report, signal);
      await permitted(signal, 100);
      signal.throwIfAborted();
      await records.update(id, { status: 'done', progress: 100, stage: '', results });
    },
    fail: (id, error) => {
      console.error(`Job ${id} failed:`, error);
      const { message } = refusalFor(error, 'This film could not be made.');
      records.show(id, { status: 'error', stage: '', errorMessage: message });
    },
  });

  const owned = ownedIn(records, 'This job does not exist.');

  const progressOf = ({ status, progress }: Job): number =>
    status === 'processing' ? Math.min(progress, holds.furthest('jobs')) : progress;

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
    ...Object.fromEntries(
      job.results.map((name) => [name, files.getUrl(resultKey(job.id, name), RESULT_FILES[name])]),
    ),
  });

  const view = (job: Job) => ({ ...stateOf(job), ...givenOf(job) });
  const listOf = createJobList(stateOf);

  const leases = createUploadLeases();

  /** A client that was killed in the middle of an upload cannot cancel its job. */
  const endAbandoned = (): void => {
    for (const { id, status, isLeased } of records.all())
      if (status === 'awaiting_upload' && isLeased && leases.hasEnded(id))
        records.show(id, {
          status: 'error',
          errorMessage: 'The upload was interrupted. Generate again to send the rest.',
        });
  };

  const placeOf = (job: Job, filename: string): number => {
    const place = job.uploads.findIndex((upload) => upload.filename === filename);
    return place >= 0 ? place : refuse(404, 'This job has no such file.');
  };

  const reuseEarlier = async (from: Fields, owner: string, target: string): Promise<boolean> => {
    const earlier = records.get(optionalText(from, 'reuse_job_id'));
    const filename = optionalText(from, 'reuse_filename');
    const place = earlier?.uploads.findIndex((upload) => upload.filename === filename) ?? -1;
    if (!earlier || earlier.owner !== owner || place < 0) return false;
    const upload = uploadKey(earlier.id, place);
    await files.reuse(measuresKey(upload), measuresKey(target));
    return files.reuse(upload, target);
  };

  const checkArrival = async (job: Job, skipped: string[]): Promise<void> => {
    for (const [place, { filename }] of job.uploads.entries())
      if (!skipped.includes(filename) && !(await files.exists(uploadKey(job.id, place))))
        refuse(409, `${filename} has not arrived yet.`);
  };

  const force = (id: string, change: Partial<Job>): Promise<void> => {
    tasks.cancel(id);
    return records.update(id, change);
  };

  const routes: Route[] = [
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
        tasks.cancel(job.id);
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
        const from = fieldsOf(body);
        const key = uploadKey(job.id, placeOf(job, textField(from, 'filename', 255)));
        return { url: files.putUrl(key), uploaded: await reuseEarlier(from, account, key) };
      },
    },
    {
      method: 'POST',
      path: '/jobs/:id/upload-heartbeat',
      answer: async ({ account, params, body }) => {
        const job = owned(params.id, account);
        leases.renew(job.id);
        if (!job.isLeased) await records.update(job.id, { isLeased: true });
        if (isRecord(body)) await files.append(logKey(job.id, 'telemetry'), body);
        return { ok: true };
      },
    },
    {
      method: 'POST',
      path: '/jobs/:id/submit',
      answer: async ({ account, params, body }) => {
        const job = owned(params.id, account);
        const { skippedSources = [] } = recordOf(body);
        const skipped = listField({ skippedSources }, 'skippedSources').map(String);
        if (job.status === 'awaiting_upload') await checkArrival(job, skipped);
        // It may have been cancelled, or submitted twice, while the files were looked for.
        const { status } = owned(params.id, account);
        if (status === 'cancelled') refuse(409, 'This job was cancelled.');
        if (status === 'awaiting_upload') {
          await records.update(job.id, { status: 'queued', isSubmitted: true, skipped });
          tasks.add(job.id);
        }
        return view(owned(params.id, account));
      },
    },
    {
      method: 'POST',
      path: '/jobs/:id/cancel',
      answer: async ({ account, params }) => {
        const job = owned(params.id, account);
        if (job.status !== 'done' && job.status !== 'error')
          await force(job.id, { status: 'cancelled', stage: '' });
        return view(owned(params.id, account));
      },
    },
  ];

  return {
    records,
    owned,
    force,
    routes,
    close: tasks.close,
  };
};
