/*
 * Checks how the desktop opens and reveals files by putting small shell scripts first on the PATH
 * in place of the system's programs. Each script writes its arguments to a file in the temporary
 * folder, or fails on purpose, and the test reads back what arrived. The tests share that folder,
 * so a script stays in force until another test overwrites or removes it.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { removeFolder } from '../tests/support/remove-folder.ts';
import { createDesktop } from './desktop.ts';

const folder = mkdtempSync(join(tmpdir(), 'shell-desktop-'));

beforeAll(() => vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`));
afterAll(() => {
  vi.unstubAllEnvs();
  removeFolder(folder);
});

test('a file with a comma in its name is shown as one', async () => {
  // The seventh argument is the file list, after four options, the object path and the method
  // name.
  const script = `#!/bin/sh\necho "$7" > "${folder}/shown"\n`;
  writeFileSync(join(folder, 'dbus-send'), script, { mode: 0o755 });
  await createDesktop('linux').revealPath('/films/Dana, Omer.mp4');
  const shown = readFileSync(join(folder, 'shown'), 'utf8');
  expect(shown).toBe('array:string:file:///films/Dana%2C%20Omer.mp4\n');
});

test('without a file manager that shows files the folder is opened', async () => {
  // The bus is there, and nobody on it has that name.
  const bus = '#!/bin/sh\ncase "$*" in *--print-reply*) exit 1;; esac\n';
  // Exit code 1 from the bus makes revealPath fall back to opening the parent, here /films.
  writeFileSync(join(folder, 'dbus-send'), bus, { mode: 0o755 });
  const opener = `#!/bin/sh\necho "$1" > "${folder}/opened"\n`;
  writeFileSync(join(folder, 'xdg-open'), opener, { mode: 0o755 });
  await createDesktop('linux').revealPath('/films/Dana.mp4');
  expect(readFileSync(join(folder, 'opened'), 'utf8')).toBe('/films\n');

  // Overwriting keeps the executable mode from above, and the failing bus is still in place, so
  // both ways fail.
  writeFileSync(join(folder, 'xdg-open'), '#!/bin/sh\nexit 3\n');
  await expect(createDesktop('linux').revealPath('/films/Dana.mp4')).rejects.toThrow('xdg-open');
});

test('the Explorer opens names whole, and its code 1 is no failure', async () => {
  const script = `#!/bin/sh\nprintf '%s\\n' "$*" >> "${folder}/lines"\nexit 1\n`;
  writeFileSync(join(folder, 'explorer'), script, { mode: 0o755 });
  const desktop = createDesktop('win32');
  await desktop.openAddress('https://tovix.test/sign-in?a=1,2&b=3');
  await desktop.revealPath('C:\\films\\Dana, Omer.mp4');
  expect(readFileSync(join(folder, 'lines'), 'utf8').trim().split('\n')).toEqual([
    '"https://tovix.test/sign-in?a=1,2&b=3"',
    '/select,"C:\\films\\Dana, Omer.mp4"',
  ]);
  // A program that is absent altogether must still count as a failure, unlike exit code 1.
  rmSync(join(folder, 'explorer'));
  await expect(desktop.openAddress('https://tovix.test/')).rejects.toThrow('explorer');
});
