import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { placeFileDialogs } from '../tests/support/file-dialogs.ts';
import { createDialogs } from './dialogs.ts';

const folder = mkdtempSync(join(tmpdir(), 'dialogs-'));
const dialogs = placeFileDialogs(folder);
const cards = [join(folder, 'card 1'), join(folder, 'card 2')];

beforeAll(() => {
  for (const card of cards) mkdirSync(card);
  vi.stubEnv('PATH', dialogs.searchPath);
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test.each([
  ['files', ['/clip.mp4']],
  ['folders', cards],
  ['nothing', null],
])('%s can be chosen where files and folders will do', async (_kind, paths) => {
  dialogs.choose(...(paths ?? []));
  expect(await createDialogs().open({ files: true, folders: true, many: true })).toEqual(paths);
});
