/*
 * Runs the movie and reel channels in a new application folder for each test, and checks both the
 * answers and the files that are left on the disk. Calls go through `call` or another caller made
 * from the same `app`, so a change of `app.signedIn.owner` counts from the next call on. States
 * that a save would not leave behind, such as a cut-off or unowned file, are written straight into
 * `saved_projects` through `fileOf`.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import {
  callerOf,
  type TestApplication,
  testApplication,
} from '../../tests/support/application.ts';
import { studioEditChannels } from '../studio/studio-edits.ts';
import { movieAndReelProjectChannels } from './movie-and-reel-projects.ts';
import { projectDiskChannels } from './project-disk-channels.ts';

let app: TestApplication;
let call: ReturnType<typeof callerOf>;
const fileOf = (id: string) => join(app.folders.userData, 'saved_projects', `${id}.json`);

beforeEach(() => {
  app = testApplication();
  call = callerOf(app, movieAndReelProjectChannels);
});
afterEach(() => app.remove());

/**
 * Without `returnSnapshot` the answer only tells whether the save was accepted; with it, the
 * written record comes back.
 */
const save = (id: string, data: LegacyProject, returnSnapshot = false) =>
  call('save-project', { id, data, returnSnapshot });

test('a save keeps the creation time and the rendered film of the stored project', async () => {
  await save('p', { savedAt: 1000, outputPath: '/film.mp4' });
  // The first save told no creation time and took its `savedAt`, 1000. The second offers 2000, but
  // the stored time goes first. The film's path was not sent again and is carried over as well.
  expect(await save('p', { savedAt: 3000, createdAt: 2000 }, true)).toEqual({
    id: 'p',
    savedAt: 3000,
    createdAt: 1000,
    outputPath: '/film.mp4',
    ownerId: 'usr_test',
  });
  await save('p', { savedAt: 4000, outputPath: '/new.mp4' });
  await save('p', { savedAt: 4000, outputPath: 'draft://zaze-processing' });
  await save('q', { savedAt: '1970-01-01T00:00:02.000Z' });
  // The order is by creation, not by the last save: `q` was created at 2000 and `p` at 1000,
  // although `p` was saved later, at 4000.
  expect(await call('list-projects')).toMatchObject([
    { id: 'q' },
    { id: 'p', outputPath: '/new.mp4', savedAt: 4000 },
  ]);
});

test('two owners in one folder never see, change or delete each other’s projects', async () => {
  await save('a', { name: 'A' });
  await call('save-veloran-project', { id: 'v', data: { id: 'v', flow: {} } });
  writeFileSync(fileOf('unowned'), '{"name":"U"}');
  // Listed once as `usr_test` before the owner changes: the unowned file is refused to `usr_other`
  // below and is still there for `usr_test` at the end.
  await call('list-projects');

  app.signedIn.owner = 'usr_other';
  expect(await call('list-projects')).toEqual([]);
  expect(await call('list-veloran-projects')).toEqual([]);
  for (const id of ['a', 'unowned']) {
    expect(await call('load-project', id)).toBeNull();
    expect(await save(id, { name: 'B' })).toBe(false);
    expect(await call('rename-project', { id, name: 'B' })).toBe(false);
    expect(await call('delete-project', id)).toBe(false);
  }
  expect(await call('save-veloran-project', { id: 'v', data: { id: 'v', flow: {} } })).toBe(false);
  expect(await call('delete-veloran-project', 'v')).toBe(false);

  // With nobody signed in, even an id that has no file yet is refused.
  app.signedIn.owner = null;
  expect(await save('n', {})).toBe(false);
  expect(await call('load-project', 'a')).toBeNull();

  app.signedIn.owner = 'usr_test';
  expect(await call('rename-project', { id: 'a', name: 'new' })).toBe(true);
  expect(await call('load-project', 'a')).toMatchObject({ name: 'new' });
  expect((await call('list-projects')).map(({ id }) => id).sort()).toEqual(['a', 'unowned']);
  expect(await call('list-veloran-projects')).toMatchObject([{ id: 'v', ownerId: 'usr_test' }]);
  expect(await call('delete-project', 'a')).toBe(true);
  expect(await call('load-project', 'a')).toBeNull();
});

test('a file that cannot be read is listed as such and never overwritten, and ids stay in the folder', async () => {
  writeFileSync(fileOf('broken'), '{"name":');
  // This is sound JSON of the signed-in owner, yet its id holds a dot: it must be neither listed
  // nor reachable as a project.
  writeFileSync(fileOf('p.studio'), '{"ownerId":"usr_test"}');
  expect(await save('broken', { name: 'new' })).toBe(false);
  expect(readFileSync(fileOf('broken'), 'utf8')).toBe('{"name":');
  expect(await call('list-projects')).toMatchObject([{ id: 'broken', isDamaged: true }]);
  for (const id of ['p.studio', '../saved_projects/p', '']) {
    expect(await save(id, {})).toBe(false);
    expect(await call('load-project', id)).toBeNull();
    expect(await call('delete-project', id)).toBe(false);
  }
  // Still the two files from above: none of the refused ids has made or removed one.
  expect(readdirSync(join(app.folders.userData, 'saved_projects'))).toHaveLength(2);
});

test('a write that fails ends in a sentence and leaves the stored project', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await save('p', { name: 'kept' });
  // A folder in the place of the backup makes the write fail without a full disk.
  mkdirSync(`${fileOf('p')}.bak`);
  await expect(save('p', { name: 'new' })).rejects.toThrow('Check the available disk space');
  expect(await call('load-project', 'p')).toMatchObject({ name: 'kept' });
  expect(readdirSync(join(app.folders.userData, 'saved_projects'))).toEqual([
    'p.json',
    'p.json.bak',
  ]);
});

test('a full movie is saved from its copy, and told again only to who has another', async () => {
  // Both callers work on one user data folder, so what goes in through the disk channel is what
  // `movieKey` finds.
  const entry = callerOf(app, projectDiskChannels);
  const key = 'tovix.veloran.fullMovie.m.usr_test';
  const write = (changes: object) =>
    entry('project-disk-request', {
      ...{ op: 'change-film', ownerId: 'usr_test', key, members: {}, isWhole: false },
      ...changes,
    });
  const zaze = { viewedChapterId: 'party' };
  await write({ members: { savedAt: '5' }, isWhole: true, hasMore: true });
  await write({ members: { zaze: JSON.stringify(zaze) } });
  // `zaze` is empty here because the save takes the movie from the entry under `movieKey`.
  const data: LegacyProject = { type: 'zaze', savedAt: 7, zaze: {} };
  const told = await call('save-project', { id: 'm', data, returnSnapshot: true, movieKey: key });
  expect(told).toMatchObject({ savedAt: 7, zaze: {} });
  // The project was saved at 7. Who listed it at 6 gets the movie too; who listed it at 7 has the
  // same one and gets the rest without it.
  expect(await call('load-project', 'm', { listedAt: 6 })).toMatchObject({ savedAt: 7, zaze });
  expect(await call('load-project', 'm', { listedAt: 7 })).not.toHaveProperty(
    'zaze.viewedChapterId',
  );
  const read = (savedAfter: number) =>
    entry('project-disk-request', { op: 'read', ownerId: 'usr_test', key, savedAfter });
  // The entry's own `savedAt` is 5: nothing is newer than 5, but it is newer than 4.
  expect(await read(5)).toEqual({ ok: true, value: null });
  expect(await read(4)).toMatchObject({ value: expect.stringContaining('party') });
});

test('the Studio’s edits go with their project, and no others', async () => {
  const edits = callerOf(app, studioEditChannels);
  // `p.job_1` belongs to `p`, while `p2` merely starts with the same letter and must keep both of
  // its edits.
  const ids = ['p', 'p.job_1', 'p2', 'p2.job_1'];
  for (const projectId of ids) await edits('studio-save-edit', { projectId, data: { clips: [] } });
  for (const id of ['p', 'p2']) await save(id, { name: id });
  await call('delete-project', 'p');
  const left = await Promise.all(
    ids.map(async (projectId) => (await edits('studio-load-edit', { projectId })) !== null),
  );
  expect(left).toEqual([false, false, true, true]);
});
