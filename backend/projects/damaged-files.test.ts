/*
 * Damages saved projects on disk and checks what a start makes of them. A Store puts the
 * highlights films and the legacy projects behind the same four calls, so that one test serves
 * them all. It saves two projects, spoils the file of one, and looks at the list and at what
 * loads, first without a copy and then with one. Studio edits go through their own channels and
 * have a test of their own.
 */
import { copyFileSync, readFileSync, writeFileSync } from 'node:fs';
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
import { ownerFolder } from './project-disk-store.ts';

let app: TestApplication;
beforeEach(() => {
  app = testApplication();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  app.remove();
});

const NAME = '<img src=x onerror=alert(1)> & "Noa"';

/** One way to keep projects: how a start lists them, loads one and saves one, and where its file is. */
interface Store {
  list(): Promise<{ id?: string; name?: string; isDamaged?: true }[]>;
  load(id: string): Promise<{ name?: string } | null>;
  save(id: string): Promise<unknown>;
  fileOf(id: string): string;
}

/**
 * Gives a function and not a store: calling it again stands for another start on the same folder.
 */
const savedProjects = (data: LegacyProject) => (): Store => {
  const call = callerOf(app, movieAndReelProjectChannels);
  return {
    list: () => call('list-projects'),
    load: (id) => call('load-project', id),
    save: (id) =>
      call('save-project', { id, data: { ...data, name: NAME }, returnSnapshot: false }),
    fileOf: (id) => join(app.folders.userData, 'saved_projects', `${id}.json`),
  };
};

const films = (): Store => {
  const call = callerOf(app, projectDiskChannels);
  const ownerId = 'usr_test';
  const ask = async (request: object) => {
    const reply = await call('project-disk-request', { ownerId, ...request } as never);
    // A reply that is not ok counts as null, which is what the test expects of load for a damaged
    // project.
    return (reply.ok ? reply.value : null) as never;
  };
  const flow = { files: [{ path: '/a.mp4', name: 'a.mp4' }] };
  const root = ownerFolder(join(app.folders.userData, 'project-store'), ownerId);
  return {
    list: () => ask({ op: 'list' }),
    load: (id) => ask({ op: 'load', id }),
    save: (id) => ask({ op: 'save', project: { id, name: NAME, savedAt: 1, flow } }),
    fileOf: (id) => join(root, 'projects', `${id}.json`),
  };
};

const clips = [{ path: '/a.mp4', name: 'a.mp4' }];
const MOVIES = savedProjects({ type: 'zaze', zaze: { chapters: [{ id: 'opening' }] } });
const STORES: [string, () => Store][] = [
  ['highlights film', films],
  ['full movie', MOVIES],
  ['media-pool film', savedProjects({ mpClips: clips })],
  [
    'reel',
    savedProjects({
      type: 'reel',
      reel: { clips: [], picked: [], length: 15, songPath: null, songStart: 0 },
    }),
  ],
];

/**
 * Half a file and an empty one are not JSON. The other three do parse, but are no project with a
 * text for a name.
 */
const DAMAGE: [string, (whole: Buffer) => string | Buffer][] = [
  ['cut off', (whole) => whole.subarray(0, whole.length / 2)],
  ['emptied', () => ''],
  ['a list', () => '[]'],
  ['nothing', () => 'null'],
  ['of another kind', (whole) => JSON.stringify({ ...JSON.parse(`${whole}`), name: {} })],
];

/** Not for each of them: they are read alike, and it takes its time. */
const HUGE = {
  what: 'full movie',
  how: '100 MB',
  open: MOVIES,
  // A function, so that the 100,000,000 bytes are taken only when this case runs.
  damage: () => Buffer.alloc(100e6, 'a'),
};

test.each([
  HUGE,
  ...STORES.flatMap(([what, open]) => DAMAGE.map(([how, damage]) => ({ what, open, how, damage }))),
])('a $what that is $how hides only itself, and opens from its copy', async ({ open, damage }) => {
  const before = open();
  for (const id of ['good', 'bad']) await before.save(id);
  const file = before.fileOf('bad');
  const whole = readFileSync(file);
  const damaged = Buffer.from(damage(whole));
  writeFileSync(file, damaged);

  let start = open();
  // Looks at start when it is called, so it lists from the second start as well; keyed by id, the
  // order of the list does not matter.
  const listed = async () =>
    Object.fromEntries((await start.list()).map(({ id, ...project }) => [id, project]));
  expect(await listed()).toMatchObject({ good: { name: NAME }, bad: { isDamaged: true } });
  expect(await start.load('good')).toMatchObject({ name: NAME });
  expect(await start.load('bad')).toBeNull();
  // Listing and loading must leave the damaged file byte for byte as it was, since no copy of it
  // has been put beside it yet.
  expect(readFileSync(file).equals(damaged)).toBe(true);

  writeFileSync(`${file}.bak`, whole);
  // Another start, of a file that was damaged since.
  copyFileSync(before.fileOf('good'), file);
  // noteDamage remembers a file by its stamp for as long as the process runs, so the file is
  // written anew here and not left as the first start saw it.
  writeFileSync(file, damaged);
  start = open();
  expect(await start.load('bad')).toMatchObject({ name: NAME });
  expect((await listed()).bad).toMatchObject({ name: NAME });
});

test.each([
  ['cut off', '{"clips":[{"fi'],
  ['nothing', 'null'],
  ['without its clips', '{"audio":[]}'],
  ['of no clips', '{"clips":[null]}'],
])('a Studio edit that is %s opens from its copy', async (_how, damaged) => {
  const call = callerOf(app, studioEditChannels);
  const edit = (name: string) => ({ clips: [{ file: '/a.mp4', name, dur: 1 }] });
  // The second save leaves the first one as the copy. So the damaged edit opens as first: the
  // latest save is lost, but not the whole edit.
  for (const name of ['first', 'second'])
    await call('studio-save-edit', { projectId: 'p', data: edit(name) });
  writeFileSync(join(app.folders.userData, 'saved_projects/p.studio.json'), damaged);
  expect(await call('studio-load-edit', { projectId: 'p' })).toEqual(edit('first'));
});
