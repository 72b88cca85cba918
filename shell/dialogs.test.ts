import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { createDialogs } from './dialogs.ts';

const folder = mkdtempSync(join(tmpdir(), 'dialogs-'));
afterAll(() => rmSync(folder, { recursive: true }));

/** Stands for the program that shows the dialogs. */
const PROGRAM = `#!/bin/sh
case "$*" in
  *--question*) printf "$PRESSED"; [ "$PRESSED" = "" ] ;;
  *--directory*) printf '/card 1\\037/card 2\\n' ;;
  *) printf '/clip.mp4\\n' ;;
esac
`;
const program = join(folder, 'zenity');
writeFileSync(program, PROGRAM);
chmodSync(program, 0o755);

test.each([
  ['', ['/clip.mp4']],
  ['Folders\n', ['/card 1', '/card 2']],
  ['\n', null],
])('after the answer %j files or folders are chosen', async (pressed, paths) => {
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  vi.stubEnv('PRESSED', pressed);
  expect(await createDialogs().open({ files: true, folders: true, many: true })).toEqual(paths);
  vi.unstubAllEnvs();
});
