/*
 * Runs the same dialog calls for Linux, macOS and Windows against placed programs that answer with
 * paths set beforehand. A test first calls choose, then opens a dialog and compares what comes
 * back; for macOS and Windows it can also read what the program was asked to show. The PATH leads
 * to those programs, so no real dialog appears.
 */
import { mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { placeFileDialogs } from '../tests/support/file-dialogs.ts';
import { placePrograms } from '../tests/support/programs/index.ts';
import { removeFolder } from '../tests/support/remove-folder.ts';
import { createDialogs } from './dialogs.ts';

const folder = mkdtempSync(join(tmpdir(), 'dialogs-'));
const programs = placePrograms(folder, 'osascript', 'powershell');
const zenity = placeFileDialogs(folder);
const cards = [join(folder, 'card 1'), join(folder, 'card 2')];
/**
 * The bar in the name is deliberate: zenity's filter argument also puts a bar between name and
 * patterns.
 */
const video = [{ name: 'Video | film', extensions: ['mp4', 'mov'] }];

beforeAll(() => {
  for (const card of cards) mkdirSync(card);
  vi.stubEnv('PATH', programs.searchPath);
});
afterAll(() => {
  vi.unstubAllEnvs();
  removeFolder(folder);
});

/**
 * Prepares all three programs alike; no paths stands for a dialog in which nothing was chosen.
 */
const choose = (...paths: string[]): void => {
  const chosen = paths.length > 0 ? paths : undefined;
  for (const name of ['osascript', 'powershell']) programs.setState(name, { chosen });
  zenity.choose(...paths);
};

test.each([
  ['files', ['/clip.mp4']],
  ['folders', cards],
  ['nothing', null],
])('%s can be chosen where files and folders will do', async (_kind, paths) => {
  choose(...(paths ?? []));
  for (const system of ['linux', 'darwin', 'win32'] as const)
    expect(
      await createDialogs(system).open({ files: true, folders: true, many: true }),
      system,
    ).toEqual(paths);
});

/**
 * Quotes, a command substitution, backticks, other scripts and a line break would each show up if
 * a path were pasted into a script unescaped. The Windows path has no double quote or line break,
 * since file names there cannot contain them.
 */
const HOSTILE = `/Ana's "day" $(touch x); \`y\` חתונה 💍 Mädchen\n2.mp4`;

test.each([
  ['linux', HOSTILE],
  ['darwin', HOSTILE],
  ['win32', "C:\\Ana's day $(exit) `y` %PATH% חתונה 💍 Mädchen.mp4"],
] as const)('names stay as they are on %s', async (system, path) => {
  const dialogs = createDialogs(system);
  choose(path);
  const asked = { title: path, filters: video, files: true, folders: false, many: true };
  expect(await dialogs.open(asked)).toEqual([path]);
  choose(path);
  expect(await dialogs.save({ title: path, defaultPath: path, filters: video })).toBe(path);
  if (system === 'linux') return;
  const { shown } = programs.stateOf(system === 'darwin' ? 'osascript' : 'powershell');
  expect(shown.title).toBe(path);
  // The dialog is given only the file name, so the comparison starts at "Ana": index 1 after "/",
  // index 3 after "C:\".
  expect(shown.nameFieldStringValue ?? shown.name).toBe(path.slice(path.search(/Ana/)));
});

test('on macOS any file can be chosen where one of the filters lets all through', async () => {
  choose('/song.ogg');
  const filters = [
    { name: 'Audio', extensions: ['mp3'] },
    { name: 'All', extensions: ['*'] },
  ];
  const asked = { files: true, folders: false, many: false };
  const { open } = createDialogs('darwin');
  expect(await open({ ...asked, filters })).toEqual(['/song.ogg']);
  // With the mp3 filter alone, an ogg file cannot be chosen, and the error names the program.
  await expect(open({ ...asked, filters: filters.slice(0, 1) })).rejects.toThrow('osascript');
});
