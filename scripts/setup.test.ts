/*
 * Checks which install command whatIsMissing gives for Linux, macOS and Windows, first with an
 * empty folder as the whole PATH, then with the programs' names in it.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { removeFolder } from '../tests/support/remove-folder.ts';

const folder = mkdtempSync(join(tmpdir(), 'setup-'));
afterAll(() => removeFolder(folder));

/**
 * The child process gets only the given env, so programs on the real PATH do not count; Node
 * itself starts by its full path. A missing command is undefined, which JSON turns into null.
 */
const commandsWith = (env: Record<string, string>): (string | null)[] => {
  const program = `
    const { whatIsMissing } = await import(${JSON.stringify(import.meta.resolve('./setup.mjs'))});
    const commands = ['linux', 'darwin', 'win32'].map((system) => whatIsMissing(system)?.command);
    console.log(JSON.stringify(commands));`;
  const args = ['--input-type=module', '-e', program];
  return JSON.parse(execFileSync(process.execPath, args, { env }).toString());
};

test('one command for each system brings what is missing there, and nothing else', () => {
  const browser = { TOVIX_BROWSER: '/browser' };
  expect(commandsWith({ PATH: folder, ...browser })).toEqual([
    expect.stringMatching(
      /^apt-get install .* ffmpeg zenity pocketsphinx pocketsphinx-en-us python3$/,
    ),
    'brew install ffmpeg python',
    'winget install Gyan.FFmpeg Python.Python.3.13',
  ]);
  // Empty files are enough, since only their existence is tested, and ffmpeg.exe counts on all
  // three systems.
  for (const name of ['ffmpeg.exe', 'zenity', 'pocketsphinx_batch', 'python3', 'python.exe'])
    writeFileSync(join(folder, name), '');
  expect(commandsWith({ PATH: folder, ...browser })).toEqual([null, null, null]);
});
