import { readdirSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { SignInResult } from '../../common/bridge/sign-in.ts';
import { removeFolder } from '../support/remove-folder.ts';
import { browserStandIn } from './browser-stand-in.ts';
import { type Stage, setStage } from './harness.ts';

let stage: Stage;

beforeAll(async () => {
  stage = await setStage();
});
afterAll(() => stage.remove());

/**
 * Compares bytes, not decoded text, so binary files are searched as well; answers the paths of the
 * files that hold one of the texts.
 */
const filesWith = (folder: string, texts: string[]): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((file) => texts.some((text) => readFileSync(file).includes(text)));

test('a sign-in in the browser outlives the application, and no copy of its folder tells it', async () => {
  const { PATH, answer } = browserStandIn(stage.folder);
  const app = await stage.launch({ env: { PATH } });
  // Not awaited here: the page gets its reply after answer() has played the browser's part below,
  // and waiting first would never end.
  const signingIn = app.page.evaluate(async () => {
    const reply = await window.desktopBridge?.authBrowserStart('google');
    if (!reply?.data) throw new Error(reply?.error);
    await window.desktopBridge?.authSecureSave({ tokens: reply.data, email: 'ana@example.com' });
    const ready = await window.desktopBridge?.authBrowserReady(reply.attempt);
    return { tokens: reply.data as SignInResult, ready };
  });
  await answer('google', { email: 'ana@example.com' });
  const { tokens, ready } = await signingIn;
  expect(ready).toEqual({ ok: true });
  await app.close();

  // Where earlier versions kept the key.
  const name = 'safe-storage.key';
  renameSync(join(stage.folder, 'state/Tovix', name), join(stage.userData, name));
  const again = await stage.launch();
  const stored = await again.page.evaluate(() => window.desktopBridge?.authSecureLoad());
  expect(stored?.tokens?.access_token).toBe(tokens.access_token);
  expect(await again.page.evaluate(() => window.desktopBridge?.authAccountList())).toEqual([
    'ana@example.com',
  ]);
  await again.close();
  expect(filesWith(stage.userData, [tokens.access_token, tokens.refresh_token])).toEqual([]);

  // As on another computer that got the folder.
  removeFolder(join(stage.folder, 'state'));
  // The key was put into the user data folder above; null here means that it can no longer be used
  // from there.
  const copy = await stage.launch();
  expect(await copy.page.evaluate(() => window.desktopBridge?.authSecureLoad())).toBeNull();
});
