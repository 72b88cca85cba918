/*
 * Registers a link scheme for Windows and macOS with placed system programs, then checks what they
 * recorded. Windows is judged by the registry entries alone. On macOS the starter inside the
 * created bundle is really run, so that the link's whole way to the application is covered. HOME
 * points to the temporary folder, which keeps the bundle out of the user's own Applications.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { placePrograms } from '../tests/support/programs/index.ts';
import { removeFolder } from '../tests/support/remove-folder.ts';
import { registerLinkHandler } from './link-registration.ts';

const folder = mkdtempSync(join(tmpdir(), 'links-'));
const programs = placePrograms(join(folder, 'programs'), 'reg', 'osacompile', 'plutil', 'open');

beforeAll(() => {
  vi.stubEnv('PATH', programs.searchPath);
  vi.stubEnv('HOME', folder);
});
afterAll(() => {
  vi.unstubAllEnvs();
  removeFolder(folder);
});

test('Windows starts the application with the link as its last argument', async () => {
  // Both parts need quoting: one has a space in its folder, the other a space and an apostrophe.
  const command = ['C:\\Program Files\\nodejs\\node.exe', "C:\\Ana's films\\start.mjs"];
  await registerLinkHandler({ scheme: 'tovix', name: 'Tovix', command }, 'win32');
  const classes = 'HKCU\\Software\\Classes\\tovix';
  expect(programs.stateOf('reg')).toEqual({
    [classes]: { '': 'URL:Tovix', 'URL Protocol': '' },
    [`${classes}\\shell\\open\\command`]: {
      '': `"C:\\Program Files\\nodejs\\node.exe" "C:\\Ana's films\\start.mjs" "%1"`,
    },
  });
});

test('on macOS a bundle of its own hands links on, with the search path of this start', async () => {
  // Quotes and a command substitution in the folder name would break or run something if the
  // starter did not quote its command.
  const place = join(folder, `Ana's "films" $(touch x)`);
  const program = join(place, 'start');
  mkdirSync(place);
  // Prints its search path and then each argument, a bar after each, so that a split argument
  // would be seen.
  writeFileSync(program, `#!/bin/sh\nprintf '%s|' "$PATH" "$@"\n`, { mode: 0o755 });
  const handler = { scheme: 'tovix', name: 'Tovix', command: [program, "it's"] };
  await registerLinkHandler(handler, 'darwin');

  const bundle = join(folder, 'Applications/Tovix Links.app');
  const facts = JSON.parse(readFileSync(join(bundle, 'Contents/Info.plist'), 'utf8'));
  expect(facts.CFBundleURLTypes[0].CFBundleURLSchemes).toEqual(['tovix']);
  expect(programs.stateOf('open').opened).toContain(bundle);
  const link = 'tovix://projects?jobId=job_1&x=$(y)';
  const starter = join(bundle, 'Contents/Resources/follow-link');
  // The narrow PATH here must not reach the program: the expected one was stored at registration.
  const started = execFileSync(starter, [link], { env: { PATH: '/usr/bin:/bin' } });
  expect(started.toString()).toBe(`${programs.searchPath}|it's|${link}|`);

  // The state is emptied first; if it stays empty, registering the same handler again did not
  // compile the bundle anew.
  programs.setState('osacompile', {});
  await registerLinkHandler(handler, 'darwin');
  expect(programs.stateOf('osacompile')).toEqual({});
});
