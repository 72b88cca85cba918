/*
 * The search for stored flows and the channels of the project store run here against a test
 * application that is made anew before each test and removed after it. Records are laid down as
 * files below its userData folder, so folder, file ending and content together decide what a
 * search may return.
 */
import { spawnSync } from 'node:child_process';
import { linkSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  callerOf,
  type TestApplication,
  testApplication,
} from '../../tests/support/application.ts';
import { projectDiskChannels } from './project-disk-channels.ts';
import { ownerFolder } from './project-disk-store.ts';
import { recoverySnapshots } from './recovery-snapshots.ts';

let app: TestApplication;
beforeEach(() => {
  app = testApplication();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => app.remove());

/**
 * Strings are written as they are, which lets a test lay down damaged JSON; anything else is
 * serialised.
 */
const put = (path: string, content: unknown) => {
  const file = join(app.folders.userData, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content));
};
const ownedFolder = ownerFolder('project-store', 'usr_a');
/**
 * The name travels in weddingDate, by which the assertions recognise a flow, and job_1 is the id
 * that makes it match.
 */
const flow = (name: string) => ({ weddingDate: name, cloudJobId: 'job_1' });
/**
 * The value is JSON within JSON, so the search has to parse it a second time.
 */
const entry = (key: string, value: unknown) => ({ key, value: JSON.stringify(value) });

test('finds an owner’s flows wherever they are stored, previous copies last, and no one else’s', () => {
  const chapter = 'tovix.veloran.flow.v2.chapter.x';
  // Written first but expected second, since the order comes from the file ending and not from the
  // time of writing.
  put(`${ownedFolder}/state/1.json.bak`, entry(chapter, flow('previous')));
  put(`${ownedFolder}/state/1.json`, entry(chapter, flow('current')));
  // It carries job_1 like the others, but its key is not one of those that the search opens.
  put(`${ownedFolder}/state/2.json`, entry('tovix.analysisReuse.v1.x', flow('no flow')));
  put(`${ownedFolder}/state/3.json`, 'damaged');
  put(`${ownedFolder}/projects/p.json`, {
    flow: { projectId: 'proj_1', weddingDate: 'by project' },
  });
  put(
    `${ownedFolder}/migration-backup/1.json`,
    entry('tovix.veloran.x.usr_b', flow('foreign key')),
  );
  // The folder is the owner's own, so the item without an owner counts, while the one that names
  // usr_b is refused even here.
  put(
    `${ownedFolder}/migration-backup/2.json`,
    entry('tovix.veloran.projects.v1', [
      { ownerId: 'usr_b', flow: flow('foreign record') },
      { flow: flow('old list') },
    ]),
  );
  // Naming usr_a at the top vouches for the chapters inside, which name nobody. The second chapter
  // is reached too, but its job is j and not job_1.
  put('saved_projects/m.json', {
    ownerId: 'usr_a',
    zaze: {
      chapters: [{ intro: flow('chapter') }, { flow: { ...flow('other'), cloudJobId: 'j' } }],
    },
  });
  // In a folder that all owners share, a record without an owner could be anyone's and is left
  // out.
  put('saved_projects/n.json', { flow: flow('unowned') });
  const find = (wanted: object) =>
    recoverySnapshots(app.folders.userData, 'usr_a', wanted).map(({ flow }) => flow.weddingDate);
  expect(find({ jobIds: ['job_1'], projectIds: ['proj_1'] })).toEqual([
    'current',
    'previous',
    'by project',
    'old list',
    'chapter',
  ]);
  // Without ids there is nothing to match, which must not be taken for a wish to see everything.
  expect(find({})).toEqual([]);
});

test('the films of years are looked through in the memory that one of them takes', () => {
  const folder = join(app.folders.userData, ownedFolder, 'projects');
  put(`${ownedFolder}/projects/wanted.json`, { flow: flow('wanted') });
  // About a million characters of tiny arrays, which take far more memory parsed than as text. It
  // mentions job_1 but has no cloudJobId, so it is costly to look through and yet no match.
  const large = join(folder, '0.json');
  writeFileSync(large, `{"name":"job_1","list":[${'[0],'.repeat(250_000)}0]}`);
  for (let copy = 1; copy < 12; copy++) linkSync(large, join(folder, `${copy}.json`));
  // A heap limit holds for a whole process, so the search runs in one of its own with 100 MB;
  // running out of it would leave the expected line unprinted.
  const search = `
    import { recoverySnapshots } from './backend/projects/recovery-snapshots.ts';
    const found = recoverySnapshots(process.argv[1], 'usr_a', { jobIds: ['job_1'] });
    console.log(found.map(({ flow }) => flow.weddingDate).join());`;
  const { stdout } = spawnSync(
    process.execPath,
    [
      ...['--max-old-space-size=100', '--import', 'tsx', '--input-type=module'],
      ...['--eval', search, app.folders.userData],
    ],
    { cwd: join(import.meta.dirname, '../..'), encoding: 'utf8' },
  );
  expect(stdout).toBe('wanted\n');
});

test('the store answers only the signed-in owner, in one sentence whatever went wrong', async () => {
  const call = callerOf(app, projectDiskChannels);
  const failed = { ok: false, error: expect.stringContaining('Check the available disk space') };
  const key = 'tovix.veloran.flow.v2.chapter.x';
  const write = { ownerId: 'usr_test', key, value: 'v' };
  expect(await call('project-disk-chapter-write', write)).toEqual({ ok: true, value: true });
  expect(await call('project-disk-store', { op: 'read', ownerId: 'usr_test', key })).toEqual({
    ok: true,
    value: 'v',
  });
  expect(await call('project-disk-store', { op: 'read', ownerId: 'usr_b', key })).toEqual(failed);
  expect(
    await call('project-disk-chapter-write', { ...write, key: 'tovix.veloran.flow.v2' }),
  ).toEqual({
    ok: false,
    error: 'Invalid chapter storage key.',
  });
  // From here on the window check throws, and both channels are expected to answer with the
  // general failure instead of rejecting the call.
  app.assertMainRenderer = () => {
    throw new Error('IPC is not available from this window');
  };
  const stranger = callerOf(app, projectDiskChannels);
  expect(await stranger('project-disk-store', { op: 'list', ownerId: 'usr_test' })).toEqual(failed);
  expect(await stranger('project-disk-chapter-write', write)).toEqual(failed);
});
