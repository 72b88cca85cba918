/*
 * Checks a page whose wait for the secure storage ran out: load answers null, and once the storage
 * opens the page is loaded again, unless a sign-in was saved meanwhile.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { ShellWindow } from '../../shell/types.ts';
import { testApplication, testCaller } from '../../tests/support/application.ts';
import { createStoredSignIn } from './stored-sign-in.ts';

const app = testApplication();
afterEach(app.remove);

test.each([
  ['starts afresh', false],
  ['is left alone after a new sign-in', true],
])('a page that could not wait for the system %s once the key is there', async (_what, signsIn) => {
  let unlock = () => {};
  const waiting = new Promise<void>((resolve) => {
    unlock = resolve;
  });
  const safeStorage = { ...app.safeStorage, unlocked: () => waiting };
  const load = vi.fn(async () => {});
  const mainWindow = () => ({ load }) as unknown as ShellWindow;
  // One millisecond of patience, so the first load gives up before unlock is called.
  const stored = createStoredSignIn({ ...app, safeStorage, mainWindow }, 1);
  const caller = testCaller();
  expect(await stored.load(caller)).toBeNull();
  if (signsIn) stored.save({ tokens: null, email: null });
  unlock();
  // The reload hangs on a promise nobody returns, so real time has to pass.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(load.mock.calls).toEqual(signsIn ? [] : [[await caller.address()]]);
  expect((await stored.load(caller))?.tokens).toBeTruthy();
});
