import { afterAll, expect, test } from 'vitest';
import type { ProjectDiskRequest } from '../../common/projects/disk-store.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { projectDiskChannels } from './project-disk-channels.ts';

const app = testApplication();
afterAll(app.remove);

test('what is still on its way does not undo what the page saved after it', async () => {
  const call = callerOf(app, projectDiskChannels);
  const ask = (request: object) => ({ ownerId: 'usr_test', ...request }) as ProjectDiskRequest;
  const save = (name: string, turn: number) =>
    ask({ op: 'save', project: { id: 'proj_1', name, savedAt: turn, flow: {} }, turn });
  const names = async () => {
    const reply = await call('project-disk-request', ask({ op: 'list' }));
    return reply.ok && (reply.value as { name: string }[]).map(({ name }) => name);
  };

  await call('project-disk-request', save('first', 1));
  await call('project-disk-store', save('third', 3));
  expect(await call('project-disk-request', save('second', 2))).toEqual({ ok: true, value: true });
  expect(await names()).toEqual(['third']);
  await call('project-disk-request', save('fourth', 4));
  expect(await names()).toEqual(['fourth']);
  await call('project-disk-store', ask({ op: 'delete', id: 'proj_1', turn: 6 }));
  await call('project-disk-request', save('fifth', 5));
  expect(await names()).toEqual([]);
});

test('what is asked while a large film is read is answered before the film is sent', async () => {
  const call = callerOf(app, projectDiskChannels);
  const answers: string[] = [];
  const ask = async (op: 'load' | 'list') => {
    const request = { op, id: 'proj_2', ownerId: 'usr_test' } as ProjectDiskRequest;
    await call('project-disk-request', request);
    answers.push(op);
  };
  await Promise.all([ask('load'), ask('list')]);
  expect(answers).toEqual(['list', 'load']);
});
