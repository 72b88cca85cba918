import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Caller, ShellWindow } from '../shell/types.ts';
import { testCaller } from '../tests/support/application.ts';
import { logConsole, mayNavigate, senderRules } from './main-window.ts';
import { describeRun, type Run } from './run.ts';
import { decidePopup } from './windows/popup-policy.ts';

const packaged: Run = { ...describeRun({ TOVIX_PACKAGED: '1' }), isDev: false };

test('only the main window, and for secrets only its own top page, may call', () => {
  const main = testCaller(1);
  const window = { page: main.page, destroyed: false } as ShellWindow;
  const outcome = (
    rule: 'assertMainRenderer' | 'assertPasswordRenderer',
    caller: Caller,
    run = packaged,
  ) => {
    try {
      senderRules(run, () => window)[rule](caller);
      return 'passes';
    } catch (error) {
      return (error as Error).message;
    }
  };
  const notMain = 'IPC is not available from this window';
  const notTrusted = 'Password access is not available from this page.';
  expect(outcome('assertMainRenderer', main)).toBe('passes');
  expect(outcome('assertMainRenderer', testCaller(2))).toBe(notMain);
  expect(outcome('assertPasswordRenderer', { ...main, address: `${main.address}?a#b` })).toBe(
    'passes',
  );
  expect(
    outcome('assertPasswordRenderer', { ...main, address: `${main.address}studio.html` }),
  ).toBe(notTrusted);
  expect(outcome('assertPasswordRenderer', { ...main, isTopFrame: false })).toBe(notTrusted);
  expect(outcome('assertPasswordRenderer', main, { ...packaged, isDev: true })).toBe(notTrusted);
});

test('web addresses go to the system browser; everything else opens nothing', () => {
  const opened: string[] = [];
  const decide = decidePopup(
    [(_address, name) => (name === 'ours' ? { allow: false } : undefined)],
    (url) => opened.push(url),
  );
  for (const address of ['https://example.com/', 'file:///etc/passwd', 'about:blank', 'no address'])
    expect(decide(address, '')).toEqual({ allow: false });
  decide('https://example.com/asked', 'ours');
  expect(opened).toEqual(['https://example.com/']);
  expect(mayNavigate(packaged)('http://tovix.localhost/studio.html')).toBe(false);
});

test('a warning becomes one line with its place', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'tovix-log-'));
  const log = logConsole({ ...packaged, folders: { ...packaged.folders, userData } });
  log({ level: 1, text: 'chatter', source: '', line: 1 });
  log({ level: 2, text: 'x'.repeat(600), source: 'http://host/assets/app-page', line: 12 });
  const read = () => readFileSync(join(userData, 'renderer.log'), 'utf8');
  await expect.poll(read).toMatch(/^\S+Z \[2\] x{500} \(app-page:12\)\n$/);
  rmSync(userData, { recursive: true });
});
