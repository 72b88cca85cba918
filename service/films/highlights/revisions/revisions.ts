/*
 * Offers the routes that take a wish for a round and report what became of it, and does the work
 * in between. A POST stores the pictures and a queued record, then hands the id to the tasks; the
 * run opens the round, adds what earlier revisions of the film sent away, calls `revise` and
 * stores the result. A GET reads the same record. The records are the state that both routes and
 * the runs share.
 */
import { join } from 'node:path';
import { findUpright } from '../../../footage/rotations.ts';
import { uploadKey } from '../../../jobs/job.ts';
import { fieldsOf, textField } from '../../../requests/fields.ts';
import { refusalFor, refuse } from '../../../requests/refusal.ts';
import type { Route } from '../../../requests/router.ts';
import { openCollection, ownedIn } from '../../../storage/records.ts';
import { createTasks } from '../../../work/tasks.ts';
import type { House, Opened } from '../../film-kind.ts';
import { openRound } from './open-round.ts';
import { findPictured } from './pictures.ts';
import { type Revision, revise } from './revise.ts';
import { idOf, readRequest } from './revision-request.ts';
import { type Cut, footageOf, sourceOf } from './round.ts';

type RevisionRecord = {
  id: string;
  owner: string;
  jobId: string;
  status: 'queued' | 'done' | 'failed';
  baseline: Cut[];
  notes: string;
  /**
   * Just their number: the pictures themselves are files, found again by revision id and place.
   */
  pictures: number;
  result?: Revision;
  /** What it sent away, for good: no later revision of the film brings it back. */
  away?: { shots: Cut[]; files: string[] };
  message?: string;
};

export const openRevisions = async ({ dataFolder, files, jobs, holds }: House): Promise<Opened> => {
  const revisions = await openCollection<RevisionRecord>(join(dataFolder, 'revisions'));
  // Revisions whose job is gone are dropped at the start, before the tasks are created from the
  // records.
  for (const { id, jobId } of revisions.all())
    if (!jobs.records.get(jobId)) await revisions.remove(id);
  const pictureKey = (id: string, place: number) => `revisions/${id}/picture-${place}`;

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
      const round = await openRound(job, baseline, files, signal);
      // Collects from finished revisions of the same film. This one was saved without `away`, so
      // it adds nothing to itself.
      const earlier = revisions
        .all()
        .flatMap((other) => (other.jobId === jobId && other.away) || []);
      round.sentAway.push(...earlier.flatMap(({ shots }) => shots));
      for (const file of earlier.flatMap((away) => away.files)) round.unwanted.add(file);
      // Taken after the earlier shots were added and before `revise` runs, so that `slice(known)`
      // below yields the shots this revision sent away. With 3 known and 5 afterwards, the last 2
      // are stored.
      const known = round.sentAway.length;
      const paths = Array.from({ length: pictures }, (_, at) => files.path(pictureKey(id, at)));
      const pictured = await findPictured(paths, round, signal);
      const meaning = { round, pictured, hasPictures: pictures > 0 };
      const result = await revise(notes, meaning, async (cut) => {
        // Uploads are stored by their position in the job's list, not by file name.
        const place = job.uploads.findIndex(({ filename }) => filename === cut.file);
        if (!sourceOf(round, cut)) return undefined;
        const path = files.path(uploadKey(jobId, place));
        return findUpright({ path, from: cut.start, to: cut.start + footageOf(cut) }, signal);
      });
      // A run that was stopped must not store a result; its record stays queued.
      signal.throwIfAborted();
      const away = { shots: round.sentAway.slice(known), files: [...round.unwanted] };
      // Stored before the pictures are removed. The other way round, an end in between would leave
      // a queued revision whose pictures are gone.
      await revisions.update(id, { status: 'done', result, away });
      await files.remove(`revisions/${id}`);
    },
    // Marking the record as failed lets the same request be queued again under the same id. Its
    // pictures can go, because a new attempt writes them anew.
    fail: (id, error) => {
      console.error(`Revision ${id} failed:`, error);
      const { message } = refusalFor(
        error,
        'Changes could not be prepared. Your round is unchanged.',
      );
      revisions.show(id, { status: 'failed', message });
      files.remove(`revisions/${id}`).catch(() => {});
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
        const { baseline, notes, pictures } = readRequest(from);
        const id = idOf(account, job.id, { baseline, notes, pictures });
        // One that failed is tried again.
        if ((revisions.get(id)?.status ?? 'failed') !== 'failed') return { id };
        for (const [place, picture] of pictures.entries())
          await files.write(pictureKey(id, place), picture);
        // Looked up a second time because an equal request may have saved its record while the
        // pictures were being written. Without this, a finished revision could be set back to
        // queued.
        if ((revisions.get(id)?.status ?? 'failed') !== 'failed') return { id };
        const record = { id, owner: account, jobId: job.id, baseline, notes };
        // The pictures are in place before this, since a run expects as many files as the record
        // counts. The task is added last, as it looks the record up by id.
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
        return status === 'failed' ? { status, message } : { status: 'processing' };
      },
    },
  ];

  return { routes, close: tasks.close };
};
