import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openCollection } from '../storage/records.ts';
import { createTasks } from './tasks.ts';

test('work that hangs holds up its own account alone', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tovix-tasks-'));
  const records = await openCollection<{ id: string; owner: string; status: string }>(folder);
  for (const id of ['ada-1', 'ada-2', 'bea-1', 'bea-2'])
    await records.save(id, { id, owner: id.slice(0, 3), status: 'queued' });
  const begun: string[] = [];
  const tasks = createTasks({
    records,
    unfinished: ['queued'],
    width: 1,
    run: async (id, signal) => {
      begun.push(id);
      if (id === 'ada-1') await new Promise((resolve) => signal.addEventListener('abort', resolve));
    },
    fail: () => {},
    permitted: async () => {},
  });
  await vi.waitFor(() => expect(begun.toSorted()).toEqual(['ada-1', 'bea-1', 'bea-2']));
  tasks.cancel('ada-1');
  await vi.waitFor(() => expect(begun).toContain('ada-2'));
  await tasks.close();
  await rm(folder, { recursive: true });
});
