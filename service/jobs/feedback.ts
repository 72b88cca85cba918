/*
 * Takes in what editors report about a job and stores it beside that job. Feedback and usage are
 * handed on to be logged, while a training pair goes through three steps: addresses for its two
 * clips are given out, the clips are uploaded there, and completing the pair writes its
 * description. That description is what makes a pair visible to the maintainer, who reads the
 * pairs of all jobs in one list.
 */
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { type Fields, fieldsOf } from '../requests/fields.ts';
import { refuse } from '../requests/refusal.ts';
import type { Call, Route } from '../requests/router.ts';
import type { Accounts } from '../sign-in/accounts.ts';
import type { Files } from '../storage/files.ts';
import type { Jobs } from './jobs.ts';
import { keepFeedback, keepUsage } from './told-once.ts';

export type FeedbackOptions = {
  jobs: Jobs;
  files: Files;
  accounts: Accounts;
  /**
   * Capitals do not matter here. While it is empty, nobody may read the pairs.
   */
  maintainerEmail: string;
};

/** What editors change on the board, and pairs of a rejected shot and the one they preferred. */
export const feedbackRoutes = (options: FeedbackOptions): Route[] => {
  const { jobs, files, accounts, maintainerEmail } = options;

  const pairsKey = (job: string) => `jobs/${job}/pairs`;
  // The client chooses the id of a pair, so it is no name for a folder.
  const pairKey = ({ params, account }: Call): string => {
    // Ownership is checked before any key is made, so uploading, completing and deleting are all
    // closed to other accounts.
    const job = jobs.owned(params.id, account);
    const name = createHash('sha256')
      .update(params.pair ?? '')
      .digest('hex');
    return `${pairsKey(job.id)}/${name}`;
  };

  const readPair = async (key: string) => {
    const [badSize, goodSize] = [await files.size(`${key}/bad`), await files.size(`${key}/good`)];
    // Only completing a pair writes this file. Without it the pair is unfinished and answers an
    // empty list, which the flattening in the listing route removes.
    const text = await readFile(files.path(`${key}/pair.json`), 'utf8').catch(() => undefined);
    if (text === undefined) return [];
    const pair = JSON.parse(text) as Fields;
    return {
      projectName: pair.projectName,
      sectionName: pair.sectionName,
      pairId: pair.pairId,
      ...(badSize !== undefined && { badUrl: files.getUrl(`${key}/bad`, 'bad.mp4'), badSize }),
      ...(goodSize !== undefined && { goodUrl: files.getUrl(`${key}/good`, 'good.mp4'), goodSize }),
    };
  };

  return [
    {
      method: 'POST',
      path: '/jobs/:id/board-feedback',
      answer: async ({ account, params, body }) => {
        await keepFeedback(files, jobs.owned(params.id, account).id, fieldsOf(body));
        return { ok: true };
      },
    },
    {
      method: 'POST',
      path: '/jobs/:id/board-usage',
      answer: async ({ account, params, body }) => {
        // Clients send refused usage again for ever: that of a deleted job is taken and dropped.
        if (!jobs.records.get(params.id ?? '')) return { ok: true };
        // The check above lets only missing jobs pass; the job of another account is still refused
        // here.
        await keepUsage(files, jobs.owned(params.id, account).id, fieldsOf(body));
        return { ok: true };
      },
    },
    {
      method: 'GET',
      path: '/jobs/training-backup/pairs',
      answer: async ({ account }) => {
        const email = accounts.byId(account)?.email;
        if (!maintainerEmail || email !== maintainerEmail.toLowerCase())
          refuse(403, 'Only the maintainer may read these.');
        // One list of keys for each job. They are flattened into one, and the lists of one pair or
        // none that readPair answers are flattened again.
        const keys = await Promise.all(
          jobs.records.all().map(async ({ id }) => {
            const names = await files.names(pairsKey(id));
            return names.map((name) => `${pairsKey(id)}/${name}`);
          }),
        );
        return { pairs: (await Promise.all(keys.flat().map(readPair))).flat() };
      },
    },
    {
      method: 'POST',
      path: '/jobs/:id/training-pairs/:pair/uploads',
      answer: (call) => {
        const key = pairKey(call);
        return {
          uploads: {
            bad: { url: files.putUrl(`${key}/bad`) },
            good: { url: files.putUrl(`${key}/good`) },
          },
        };
      },
    },
    {
      method: 'POST',
      path: '/jobs/:id/training-pairs/:pair/complete',
      answer: async (call) => {
        const key = pairKey(call);
        // Both clips have to be there before the description is written, or the maintainer would
        // be shown half a pair.
        if (!(await files.exists(`${key}/bad`)) || !(await files.exists(`${key}/good`)))
          refuse(409, 'The clips of this pair have not arrived yet.');
        // The id comes last so that no field of the body can replace it. It has to be stored,
        // because the hash in the folder name cannot be turned back into it.
        const pair = { ...fieldsOf(call.body), pairId: call.params.pair };
        await files.write(`${key}/pair.json`, JSON.stringify(pair));
        return { ok: true };
      },
    },
    {
      method: 'DELETE',
      path: '/jobs/:id/training-pairs/:pair',
      answer: async (call) => {
        await files.remove(pairKey(call));
        return { ok: true };
      },
    },
  ];
};
