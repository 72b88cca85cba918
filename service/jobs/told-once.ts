import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { createSlots } from '../../backend/tools/slots.ts';
import { type Fields, listOf, recordOf } from '../requests/fields.ts';
import type { Files } from '../storage/files.ts';
import { logKey } from './job.ts';

const knownKey = (log: string): string => `${log}.known`;

/** The ids of what stands in a log already: a client whose answer was lost tells it again. */
const knownIn = async (files: Files, log: string): Promise<Set<unknown>> => {
  const text = await readFile(files.path(knownKey(log)), 'utf8').catch(() => '');
  const lines = text.split('\n').filter(Boolean);
  return new Set(lines.flatMap((ids): unknown[] => JSON.parse(ids)));
};

/** A client that lost its patience tells again what is still being written. */
const oneByOne = createSlots(1);

export const keepFeedback = (files: Files, job: string, feedback: Fields): Promise<void> =>
  oneByOne(async () => {
    const log = logKey(job, 'feedback');
    const id = createHash('sha256').update(JSON.stringify(feedback)).digest('hex');
    if ((await knownIn(files, log)).has(id)) return;
    await files.append(log, feedback);
    await files.append(knownKey(log), [id]);
  });

const idOf = (event: unknown): unknown => recordOf(event).eventId;

/** Events that are told again may come in another batch, with later ones. */
export const keepUsage = (files: Files, job: string, batch: Fields): Promise<void> =>
  oneByOne(async () => {
    const log = logKey(job, 'usage');
    const known = await knownIn(files, log);
    const events = listOf(batch.events).filter((event) => !known.has(idOf(event)));
    if (events.length === 0) return;
    await files.append(log, { ...batch, events });
    await files.append(knownKey(log), events.map(idOf).filter(Boolean));
  });
