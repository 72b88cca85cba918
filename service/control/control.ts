import { readFile } from 'node:fs/promises';
import { isRecord } from '../../common/record.ts';
import {
  JOB_LOGS,
  JOB_STATUSES,
  type Job,
  logKey,
  newestFirst,
  RESULT_FILES,
  type ResultName,
  resultKey,
} from '../jobs/job.ts';
import type { Jobs } from '../jobs/jobs.ts';
import { type Fields, fieldsOf, finite, optionalText, textField } from '../requests/fields.ts';
import { refuse } from '../requests/refusal.ts';
import type { Route } from '../requests/router.ts';
import type { Tokens } from '../requests/tokens.ts';
import type { Outbox } from '../sign-in/mail.ts';
import type { Files } from '../storage/files.ts';
import type { Holds } from './holds.ts';
import type { Interruptions } from './interruptions.ts';

export type ControlOptions = {
  tokens: Tokens;
  outbox: Outbox;
  events: () => unknown[];
  interruptions: Interruptions;
  holds: Holds;
  jobs: Jobs;
  files: Files;
};

const readLog = async (files: Files, key: string): Promise<unknown[]> => {
  const text = await readFile(files.path(key), 'utf8').catch(() => '');
  return text
    .split('\n')
    .filter(Boolean)
    .map((line) => JSON.parse(line));
};

/** What lets a test see and cause things that a client never could. Off unless asked for. */
export const controlRoutes = (options: ControlOptions): Route[] => {
  const { tokens, outbox, events, interruptions, holds, jobs, files } = options;

  const kindOf = ({ work }: Fields) =>
    holds.kinds().find((kind) => kind === work) ??
    refuse(400, `"work" is one of: ${holds.kinds().join(', ')}`);

  /** Documents given by a test stand behind the job's addresses as if the service had made them. */
  const placeResults = async (job: Job, given: unknown): Promise<ResultName[]> => {
    if (!isRecord(given)) return job.results;
    const names = (Object.keys(RESULT_FILES) as ResultName[]).filter((name) => name in given);
    for (const name of names)
      await files.write(resultKey(job.id, name), JSON.stringify(given[name]));
    return [...new Set([...job.results, ...names])];
  };

  return [
    {
      // {refresh: true} also ends the sessions, so that only a new sign-in helps.
      method: 'POST',
      path: '/control/expire-tokens',
      open: true,
      answer: ({ body }) => {
        tokens.expireAll('access');
        if (isRecord(body) && body.refresh === true) tokens.expireAll('refresh');
        return { ok: true };
      },
    },
    {
      // {path, method?, times?, status?, detail?} or {path, drop: true}
      method: 'POST',
      path: '/control/answers',
      open: true,
      answer: ({ body }) => {
        const from = fieldsOf(body);
        const status = finite(from.status) ?? 500;
        if (!Number.isInteger(status) || status < 400 || status > 599)
          refuse(400, '"status" must be an error status.');
        interruptions.plan(
          textField(from, 'path'),
          optionalText(from, 'method').toUpperCase(),
          finite(from.times) ?? 1,
          {
            status,
            detail: optionalText(from, 'detail') || 'This answer was asked for.',
            drop: from.drop === true,
          },
        );
        return { ok: true };
      },
    },
    {
      // {work}, a kind that asks `holds` for permission: it does not begin; jobs also {work, progress}:
      // they get so far and no further. {path}: nobody is answered there.
      method: 'POST',
      path: '/control/hold',
      open: true,
      answer: ({ body }) => {
        const from = fieldsOf(body);
        if (from.path) interruptions.hold(textField(from, 'path'));
        else holds.hold(kindOf(from), finite(from.progress) ?? 0);
        return { ok: true };
      },
    },
    {
      // {work} goes on; {path} has its real answers again, at once.
      method: 'POST',
      path: '/control/release',
      open: true,
      answer: ({ body }) => {
        const from = fieldsOf(body);
        if (from.path) interruptions.release(textField(from, 'path'));
        else holds.release(kindOf(from));
        return { ok: true };
      },
    },
    {
      // {work, times?}: the next of this kind fail when their turn comes.
      method: 'POST',
      path: '/control/fail',
      open: true,
      answer: ({ body }) => {
        const from = fieldsOf(body);
        holds.fail(kindOf(from), finite(from.times) ?? 1);
        return { ok: true };
      },
    },
    {
      method: 'GET',
      path: '/control/mails',
      open: true,
      answer: ({ query }) => outbox.sent(query.get('to') ?? undefined),
    },
    { method: 'GET', path: '/control/events', open: true, answer: events },
    {
      // Everybody's, the newest first.
      method: 'GET',
      path: '/control/jobs',
      open: true,
      answer: () => newestFirst(jobs.records.all()),
    },
    {
      method: 'GET',
      path: '/control/jobs/:id',
      open: true,
      answer: async ({ params }) => {
        const job = jobs.records.get(params.id ?? '') ?? refuse(404, 'This job does not exist.');
        const logs = JOB_LOGS.map(async (log) => [log, await readLog(files, logKey(job.id, log))]);
        return { ...job, ...Object.fromEntries(await Promise.all(logs)) };
      },
    },
    {
      // Ends the work on a job and leaves it as told, such as in the middle with an error.
      // {status?, progress?, stage?, errorMessage?, results?: {selectedClipsUrl: document, ...}}
      method: 'POST',
      path: '/control/jobs/:id',
      open: true,
      answer: async ({ params, body }) => {
        const job = jobs.records.get(params.id ?? '') ?? refuse(404, 'This job does not exist.');
        const from = fieldsOf(body);
        const results = await placeResults(job, from.results);
        await jobs.force(job.id, {
          status: JOB_STATUSES.find((status) => status === from.status) ?? job.status,
          progress: finite(from.progress) ?? job.progress,
          stage: optionalText(from, 'stage') || job.stage,
          errorMessage: optionalText(from, 'errorMessage') || job.errorMessage,
          results,
        });
        return jobs.records.get(job.id);
      },
    },
  ];
};
