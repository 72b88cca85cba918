/*
 * Drives the dialog channels through a test application whose open dialog answers with `chosen`
 * and records its settings in `shown`. A real folder holds footage, other files, hidden names and
 * links, so that picking and listing meet real file kinds. The approved folders are shared by the
 * whole module, so the first test relies on nothing having been approved before it.
 */
import { mkdirSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { OpenDialog } from '../../shell/types.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { approvedFootageFolders, dialogChannels } from './dialogs.ts';

/**
 * What the next open dialog answers; null stands for a cancelled one.
 */
let chosen: string[] | null = null;
const shown: OpenDialog[] = [];
const open = async (dialog: OpenDialog) => {
  shown.push(dialog);
  return chosen;
};
const app = testApplication({ dialogs: { open, save: async () => null } });
afterAll(app.remove);
const call = callerOf(app, dialogChannels);

/**
 * Resolved first, since the temporary folder may itself lie behind a link and the approved path is
 * compared with this one.
 */
const card = join(realpathSync(app.folders.application), 'card');
const at = (name: string): string => join(card, name);
for (const folder of ['Day 2', '.hidden']) mkdirSync(at(folder), { recursive: true });
for (const file of ['A001.MP4', '._A001.MP4', '.B.mov', 'notes.txt', 'song.mp3'])
  writeFileSync(at(file), 'x');
// A link is neither file nor folder to the listing, so link.mp4 must not appear there.
symlinkSync(at('A001.MP4'), at('link.mp4'));
symlinkSync(card, `${card}-link`);

test('only a folder chosen for footage is approved, under its real path', async () => {
  chosen = [`${card}-link`];
  expect(await call('select-folders')).toEqual(chosen);
  expect(await call('select-output-folder')).toBe(chosen[0]);
  expect(approvedFootageFolders.size).toBe(0);
  expect(await call('select-folder')).toBe(card);
  expect([...approvedFootageFolders]).toEqual([card]);
  chosen = [at('vanished')];
  await expect(call('select-folder')).rejects.toThrow();
  expect(approvedFootageFolders.size).toBe(1);
});

test('footage picked together is told apart into files and folders', async () => {
  // The vanished path ends up in neither list, while notes.txt stays: picks are told apart by
  // kind, not by name.
  chosen = [at('notes.txt'), at('Day 2'), at('vanished'), at('A001.MP4')];
  expect(await call('select-media')).toEqual({
    files: [at('notes.txt'), at('A001.MP4')],
    dirs: [at('Day 2')],
  });
  expect(shown.at(-1)).toMatchObject({ files: true, folders: true, many: true });
});

test('a cancelled dialog answers nothing chosen', async () => {
  chosen = null;
  expect(await call('select-folder')).toBeNull();
  expect(await call('select-file')).toBeNull();
  expect(await call('select-video-files')).toEqual([]);
  expect(await call('select-media')).toEqual({ files: [], dirs: [] });
});

test('a folder lists footage and the folders below it', async () => {
  const listed = await call('list-directory', card);
  // Sorted here because the listing keeps whatever order the file system gives.
  expect(listed.toSorted((a, b) => a.name.localeCompare(b.name))).toEqual([
    { name: '.B.mov', path: at('.B.mov'), isDirectory: false },
    { name: 'A001.MP4', path: at('A001.MP4'), isDirectory: false },
    { name: 'Day 2', path: at('Day 2'), isDirectory: true },
  ]);
  expect(await call('list-directory', at('vanished'))).toEqual([]);
});
