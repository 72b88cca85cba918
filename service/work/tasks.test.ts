/*
 * Tries the task queue on real records in a temporary folder, with one task per owner at a time.
 * Each test passes its own `run` and `fail`, and notes what begins or ends to see the order of
 * work.
 */
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { openCollection } from '../storage/records.ts';
import { createTasks, type TasksOptions } from './tasks.ts';

type Work = { id: string; owner: string; status: string };

/** Works on these records, one of each owner at a time. */
const openWork = async (ids: string[], how: Pick<TasksOptions<Work>, 'run' | 'fail'>) => {
  const folder = await mkdtemp(join(tmpdir(), 'tovix-tasks-'));
  const records = await openCollection<Work>(folder);
  // Saved before the tasks are created, which pick up queued records at once. The owner is the
  // first three letters: `ada-1` belongs to `ada`.
  for (const id of ids) await records.save(id, { id, owner: id.slice(0, 3), status: 'queued' });
  const permitted = async () => {};
  const tasks = createTasks({ records, unfinished: ['queued'], width: 1, permitted, ...how });
  // Closes first, so that no work or write is under way when the folder goes.
  const end = async () => {
    await tasks.close();
    removeFolder(folder);
  };
  return { records, tasks, end };
};

/**
 * Must be called before the abort: a signal that has already fired does not fire again.
 */
const endOf = (signal: AbortSignal) =>
  new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()));

test('work that hangs holds up its own account alone', async () => {
  const begun: string[] = [];
  const { tasks, end } = await openWork(['ada-1', 'ada-2', 'bea-1', 'bea-2'], {
    run: async (id, signal) => {
      begun.push(id);
      if (id === 'ada-1') await endOf(signal);
    },
    fail: () => {},
  });
  // `bea-2` begins once `bea-1` is through, while `ada-2` still waits behind the hanging `ada-1`.
  await vi.waitFor(() => expect(begun.toSorted()).toEqual(['ada-1', 'bea-1', 'bea-2']));
  tasks.cancel('ada-1');
  await vi.waitFor(() => expect(begun).toContain('ada-2'));
  await end();
});

test('what was cancelled before its turn is not worked on', async () => {
  const begun: string[] = [];
  const run = async (id: string) => void begun.push(id);
  const { records, tasks, end } = await openWork([], { run, fail: () => {} });
  await records.save('ada-1', { id: 'ada-1', owner: 'ada', status: 'cancelled' });
  await records.save('ada-2', { id: 'ada-2', owner: 'ada', status: 'queued' });
  // `ada-1` is added first and would begin first, so once `ada-2` has begun its absence is
  // certain.
  for (const id of ['ada-1', 'ada-2']) tasks.add(id);
  await vi.waitFor(() => expect(begun).toContain('ada-2'));
  expect(begun).toEqual(['ada-2']);
  await end();
});

test('a failure ends what else the work had begun', async () => {
  const fail = vi.fn();
  const ended = vi.fn();
  const { end } = await openWork(['ada-1'], {
    // The rejection settles `Promise.all` at once while the other half still waits; only the abort
    // that follows a failure lets it end.
    run: (_id, signal) =>
      Promise.all([endOf(signal).then(ended), Promise.reject(new Error('broken'))]).then(() => {}),
    fail,
  });
  await vi.waitFor(() => expect(ended).toHaveBeenCalled());
  // The abort and the call of `fail` happen in one step, so `fail` has been called by the time
  // `ended` is.
  expect(fail).toHaveBeenCalledOnce();
  await end();
});
