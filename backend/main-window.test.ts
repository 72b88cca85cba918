/*
 * Tries the rules of the main window without opening one: who may call, where popups and
 * navigation may lead, and what the log keeps. The window and its callers are plain objects, and
 * the run is a packaged one unless a case turns `isDev` on.
 */
import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Caller, ShellWindow } from '../shell/types.ts';
import { testCaller } from '../tests/support/application.ts';
import { removeFolder } from '../tests/support/remove-folder.ts';
import { logConsole, mayNavigate, senderRules, TRUSTED_ADDRESS } from './main-window.ts';
import { describeRun, type Run } from './run.ts';
import { decidePopup } from './windows/popup-policy.ts';

const packaged: Run = { ...describeRun({ TOVIX_PACKAGED: '1' }), isDev: false };

test('only the main window, and for secrets only its own page, may call', async () => {
  const main = testCaller(1);
  // It shares its page object with `main`; the rules compare that object, so `testCaller(2)` is a
  // stranger.
  const window = { page: main.page, destroyed: false } as ShellWindow;
  const rules = senderRules(packaged, () => window);
  expect(() => rules.assertMainRenderer(main)).not.toThrow();
  expect(() => rules.assertMainRenderer(testCaller(2))).toThrow(
    'IPC is not available from this window',
  );
  // Turns both outcomes into a text, so that a refusal is compared by its message and a consent
  // reads 'given'.
  const secrets = (caller: Caller, run = packaged) =>
    senderRules(run, () => window)
      .assertPasswordRenderer(caller)
      .then(
        () => 'given',
        (error: Error) => error.message,
      );
  const at = (address: string): Caller => ({
    ...main,
    address: async () => TRUSTED_ADDRESS + address,
  });
  const refused = 'Password access is not available from this page.';
  // The query and the fragment do not count as another page, but another file name does.
  expect(await secrets(at('?a#b'))).toBe('given');
  expect(await secrets(at('studio.html'))).toBe(refused);
  expect(await secrets(testCaller(2))).toBe(refused);
  expect(await secrets(main, { ...packaged, isDev: true })).toBe(refused);
});

test('web addresses go to the system browser; everything else opens nothing', () => {
  const opened: string[] = [];
  // The policy that knows the name answers first, so the address asked for as 'ours' is not passed
  // to the browser.
  const decide = decidePopup(
    [(_address, name) => (name === 'ours' ? { allow: false } : undefined)],
    (url) => opened.push(url),
  );
  for (const address of ['https://example.com/', 'file:///etc/passwd', 'about:blank', 'no address'])
    expect(decide(address, '')).toEqual({ allow: false });
  decide('https://example.com/asked', 'ours');
  expect(opened).toEqual(['https://example.com/']);
});

test('the window shows the application’s own page, and in development those of this machine', () => {
  expect(mayNavigate(packaged)('http://tovix.localhost/studio.html')).toBe(false);
  const development = mayNavigate({ ...packaged, isDev: true });
  expect(development('http://localhost:5173/studio.html')).toBe(true);
  // In the first, localhost is only the beginning of a longer host. In the second, it is the user
  // name before the @, and the host is example.com.
  for (const other of ['http://localhost.example.com/', 'http://localhost:1@example.com/'])
    expect(development(other)).toBe(false);
});

test('a warning becomes one line with its place', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'tovix-log-'));
  const log = logConsole({ ...packaged, folders: { ...packaged.folders, userData } });
  log({ level: 1, text: 'chatter', source: '', line: 1 });
  log({ level: 2, text: 'x'.repeat(600), source: 'http://host/assets/app-page', line: 12 });
  const read = () => readFileSync(join(userData, 'renderer.log'), 'utf8');
  // The line is written in the background, so the file is polled. The pattern covers the whole
  // file, which also proves that the message of level 1 was left out.
  await expect.poll(read).toMatch(/^\S+Z \[2\] x{500} \(app-page:12\)\n$/);
  removeFolder(userData);
});
