/*
 * Takes wishes for a finished film's round, as notes and pictures, and works them out in the
 * background. The POST route checks the input, stores pictures and record, and queues a task; the
 * GET route tells how far it is. Both meet only in the stored record, whose status goes from
 * queued to done or failed. The id is derived from the content, so asking again finds the same
 * record.
 */
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { normalizeSectionId } from '../../common/films/section-id.ts';
import type { Holds } from '../control/holds.ts';
import { readFootage, watchFootage } from '../films/job-footage.ts';
import type { Job, Jobs } from '../jobs/jobs.ts';
import {
  type Fields,
  fieldsOf,
  finite,
  listField,
  listOf,
  recordOf,
  textField,
} from '../requests/fields.ts';
import { refusalFor, refuse } from '../requests/refusal.ts';
import type { Route } from '../requests/router.ts';
import type { Files } from '../storage/files.ts';
import { openCollection, ownedIn } from '../storage/records.ts';
import { createTasks } from '../work/tasks.ts';
import { decodePicture, findPictured, MOST_PICTURES } from './pictures.ts';
import { type Revision, revise } from './revise.ts';
import type { Cut, Round, SectionName } from './round.ts';

/**
 * The pictures themselves lie in the file store and only their number is kept here, enough to
 * build their paths again. A result comes with done, a message with failed.
 */
type RevisionRecord = {
  id: string;
  owner: string;
  jobId: string;
  status: 'queued' | 'done' | 'failed';
  baseline: Cut[];
  notes: string;
  pictures: number;
  result?: Revision;
  message?: string;
};

const MOST_CUTS = 5000;

const cutOf = (entry: unknown): Cut => {
  const from = fieldsOf(entry);
  // A missing speed counts as 1, while a missing start or length is refused. A start of 0 is fine,
  // a length of 0 is not.
  const [start, dur, speed] = [finite(from.start), finite(from.dur), finite(from.speed) ?? 1];
  if (start === undefined || start < 0 || dur === undefined || dur <= 0 || speed <= 0)
    return refuse(422, 'A shot of this round has no place in its clip.');
  return {
    ...{ file: textField(from, 'file', 255), start, dur, speed },
    sectionId: normalizeSectionId(from.sectionId),
    liveAudio: from.liveAudio === true,
    rotation: null,
  };
};

const notesOf = ({ notes }: Fields): string => {
  const text = typeof notes === 'string' ? notes : '';
  return text.length <= 20_000 ? text : refuse(413, 'These notes are too long.');
};

/** The same wishes for the same round are one revision, however often they are sent. */
const idOf = (owner: string, from: Fields, baseline: Cut[], pictures: Buffer[]): string => {
  const hash = createHash('sha256');
  // The baseline is hashed as cutOf cleaned it, so fields it does not take over make no new
  // revision.
  hash.update(JSON.stringify([owner, from.jobId, baseline, notesOf(from), pictures.length]));
  // Each length goes in before its bytes, so that the borders count: "ab" and "c" give 2:ab1:c,
  // "a" and "bc" give 1:a2:bc.
  for (const picture of pictures) hash.update(`${picture.length}:`).update(picture);
  return `revision_${hash.digest('hex').slice(0, 24)}`;
};

const sectionsOf = ({ settings }: Job, baseline: Cut[]): SectionName[] => {
  const contract = recordOf(settings.approvedSongContract);
  const named = [...listOf(settings.veloranSections), ...listOf(contract.content_sections)]
    .map(recordOf)
    .map(({ id, label }) => ({ id: normalizeSectionId(id), label: String(label ?? '') }));
  // Sections known only from the cuts come last and without a label. As the first entry of an id
  // wins, they never push out a named one.
  const others = baseline.map(({ sectionId }) => ({ id: sectionId, label: '' }));
  return [...named, ...others].filter(
    ({ id }, place, all) => id !== '' && all.findIndex((other) => other.id === id) === place,
  );
};

export const openRevisions = async (dataFolder: string, files: Files, jobs: Jobs, holds: Holds) => {
  const revisions = await openCollection<RevisionRecord>(join(dataFolder, 'revisions'));
  // Revisions whose film is gone are dropped before the tasks are set up on the same records.
  for (const { id, jobId } of revisions.all())
    if (!jobs.records.get(jobId)) await revisions.remove(id);
  const pictureKey = (id: string, place: number) => `revisions/${id}/picture-${place}`;

  const openRound = async (job: Job, baseline: Cut[], signal: AbortSignal): Promise<Round> => {
    const sections = sectionsOf(job, baseline);
    const footage = readFootage(
      job,
      sections.map(({ id }) => id),
    );
    const sources = await watchFootage(job, footage, files, () => {}, signal);
    // The list of cuts is copied, so that replacing an entry in it leaves the baseline as the
    // state to compare with.
    return {
      ...{ before: baseline, cuts: [...baseline], sections },
      sources: sources.map((source) => ({ ...source, slows: false })),
      fast: new Set(sources.filter(({ slows }) => slows).map(({ file }) => file)),
      files: footage.map(({ file }) => file),
      unwanted: new Set(),
      kept: new Set(),
    };
  };

  const tasks = createTasks({
    records: revisions,
    unfinished: ['queued'],
    width: 2,
    permitted: holds.permitted('revisions'),
    run: async (id, signal) => {
      const revision = revisions.get(id);
      if (!revision) return;
      const { jobId, baseline, notes, pictures } = revision;
      const job = jobs.records.get(jobId) ?? refuse(404, 'This film does not exist any more.');
      const round = await openRound(job, baseline, signal);
      const paths = Array.from({ length: pictures }, (_, at) => files.path(pictureKey(id, at)));
      const pictured = await findPictured(paths, round, signal);
      const result = revise(notes, { round, pictured, hasPictures: pictures > 0 });
      // A run that was aborted must not be stored as done, and the revising just before takes no
      // signal.
      signal.throwIfAborted();
      await revisions.update(id, { status: 'done', result });
      // Comes after the result is saved: in the other order, a stop in between would leave a
      // queued revision without its pictures. A failed one keeps them.
      await files.remove(`revisions/${id}`);
    },
    fail: (id, error) => {
      console.error(`Revision ${id} failed:`, error);
      const { message } = refusalFor(
        error,
        'Changes could not be prepared. Your round is unchanged.',
      );
      revisions.show(id, { status: 'failed', message });
    },
  });

  const owned = ownedIn(revisions, 'This revision does not exist.');

  const routes: Route[] = [
    {
      method: 'POST',
      path: '/veloran/revisions',
      answer: async ({ account, body }) => {
        const from = fieldsOf(body);
        const job = jobs.owned(textField(from, 'jobId'), account);
        if (job.status !== 'done') refuse(409, 'This film is not finished yet.');
        const baseline = listField(from, 'baseline', MOST_CUTS).map(cutOf);
        if (baseline.length === 0) refuse(422, 'This round has no shots.');
        // Images that were not sent count as an empty list.
        const pictures = listField({ images: from.images ?? [] }, 'images', MOST_PICTURES).map(
          decodePicture,
        );
        const notes = notesOf(from);
        if (notes.trim() === '' && pictures.length === 0)
          refuse(422, 'Write what is to change in this round.');

        const id = idOf(account, from, baseline, pictures);
        // One that failed is tried again.
        if ((revisions.get(id)?.status ?? 'failed') !== 'failed') return { id };
        // The pictures are written before the record is queued, because the task reads them from
        // these paths.
        for (const [place, picture] of pictures.entries())
          await files.write(pictureKey(id, place), picture);
        // Asked again because the writes take time, in which an equal call may have queued this id
        // already. Saving over it could set a finished revision back to queued.
        if ((revisions.get(id)?.status ?? 'failed') !== 'failed') return { id };
        const record = { id, owner: account, jobId: job.id, baseline, notes };
        // The record is built anew, so the message of an earlier failure does not stay.
        await revisions.save(id, { ...record, status: 'queued', pictures: pictures.length });
        tasks.add(id);
        return { id };
      },
    },
    {
      method: 'GET',
      path: '/veloran/revisions/:id',
      answer: ({ account, params }) => {
        const { id, status, result, message } = owned(params.id, account);
        if (status === 'done') return { status, result: { revisionId: id, ...result } };
        // Callers see a queued revision as processing, whether its task has begun or not.
        return status === 'failed' ? { status, message } : { status: 'processing' };
      },
    },
  ];

  return { routes, close: tasks.close };
};
