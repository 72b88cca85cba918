/*
 * Checks the project disk channels as a page uses them: others are answered while a film is being
 * written, and requests that arrive out of order leave the newest state. Both tests share one
 * application, so the first must delete its film before the second lists all there are.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import type { ProjectDiskRequest } from '../../common/projects/disk-store.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { projectDiskChannels } from './project-disk-channels.ts';

const app = testApplication();
afterAll(app.remove);

const call = callerOf(app, projectDiskChannels);

const ask = (
  request: object,
  channel: 'project-disk-request' | 'project-disk-store' = 'project-disk-request',
) => call(channel, { ownerId: 'usr_test', ...request } as ProjectDiskRequest);

test('the back-end answers others while a film is written and read', async () => {
  const answers: string[] = [];
  // 300,000 characters, each of which needs two bytes or an escape in the file.
  const flow = { weddingDate: 'ä"\\'.repeat(100_000) };
  const film = { id: 'proj_2', savedAt: 1, flow };
  const saved = ask({ op: 'save', project: film }).then(() => answers.push('saved'));
  const read = ask({ op: 'load', id: 'proj_2' }).then((reply) => {
    answers.push('read');
    return reply;
  });
  // Lets one turn of the event loop pass: had the work held it up, `others` would not come first.
  await nextTurn();
  answers.push('others');
  expect(await read).toMatchObject({ ok: true, value: film });
  await saved;
  expect(answers).toEqual(['others', 'saved', 'read']);
  await ask({ op: 'delete', id: 'proj_2' });
});

test('what is still on its way does not undo what the page saved after it', async () => {
  const save = (name: string, turn: number) => ({
    ...{ op: 'save', turn },
    project: { id: 'proj_1', name, savedAt: turn, flow: {} },
  });
  const names = async () => {
    const reply = await ask({ op: 'list' });
    return reply.ok && (reply.value as { name: string }[]).map(({ name }) => name);
  };

  await ask(save('first', 1));
  await ask(save('third', 3), 'project-disk-store');
  // Turn 2 arrives after turn 3: it is answered as done, but `third` stays.
  expect(await ask(save('second', 2))).toEqual({ ok: true, value: true });
  expect(await names()).toEqual(['third']);
  await ask(save('fourth', 4));
  expect(await names()).toEqual(['fourth']);
  // The delete has turn 6, so the save of turn 5 that comes after it must not bring the film back.
  await ask({ op: 'delete', id: 'proj_1', turn: 6 }, 'project-disk-store');
  await ask(save('fifth', 5));
  expect(await names()).toEqual([]);
});
