/*
 * Exercises the credentials over real encrypted files in a folder made anew for each test.
 * Sessions are saved, read back, renewed and cleared, with encryption or fetch replaced where a
 * failure or a reply is needed. What is checked is mostly what remains afterwards: the fields
 * kept, the owner, the remembered e-mails, and the earlier session when a save is refused.
 */
import { readdirSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AuthRecord } from '../../common/bridge/sign-in.ts';
import {
  type TestApplication,
  testApplication,
  testToken,
} from '../../tests/support/application.ts';
import { createCredentials } from './credentials.ts';

let app: TestApplication;

beforeEach(() => {
  app = testApplication();
});
afterEach(() => app.remove());

/**
 * Given tokens are spread last, so they replace the defaults, even with undefined. The cast lets
 * tests pass values the type forbids.
 */
const session = (tokens: object, email: unknown = 'a@example.com') =>
  ({
    tokens: { access_token: testToken('usr_a'), refresh_token: 'refresh', ...tokens },
    email,
  }) as AuthRecord;

test('only the fields of a session are kept, and a confirmation only when it was exactly true', () => {
  const credentials = createCredentials(app);
  // The text 'true' is not the boolean and is stored as false, the password field is dropped, and
  // the empty e-mail becomes null, which also keeps it out of the remembered accounts.
  credentials.saveSecureAuth(session({ email_verified: 'true', password: 'secret' }, ''));
  expect(credentials.readSecureAuth()).toEqual({
    tokens: {
      access_token: testToken('usr_a'),
      refresh_token: 'refresh',
      token_type: 'bearer',
      email_verified: false,
    },
    email: null,
  });
  expect(credentials.currentLocalProjectOwnerId()).toBe('usr_a');
  expect(credentials.rememberedAccounts()).toEqual([]);
});

// The limits are met from just above: 8193 characters against 8192 for a token. In the last row
// the token itself passes, but JSON writes each NUL as six characters, so 8192 of them become
// 49,152, over the 32,768 allowed for a record.
test.each([
  ['a token too long', session({ access_token: 'x'.repeat(8193) }), 'invalid auth payload'],
  ['a missing token', session({ refresh_token: undefined }), 'invalid auth payload'],
  ['an e-mail that is no text', session({}, 5), 'invalid auth email'],
  ['a record too long', session({ refresh_token: '\0'.repeat(8192) }), 'auth payload is too large'],
])('%s is refused and the earlier sign-in stays', (_case, given, message) => {
  const credentials = createCredentials(app);
  credentials.saveSecureAuth(session({}));
  // The checks run before anything is written, so the file from the save above is untouched.
  expect(() => credentials.saveSecureAuth(given)).toThrow(message);
  expect(credentials.currentLocalProjectOwnerId()).toBe('usr_a');
});

test('without the encryption nothing is written and nobody is signed in', () => {
  const credentials = createCredentials({
    ...app,
    safeStorage: { ...app.safeStorage, available: () => false },
  });
  expect(() => credentials.saveSecureAuth(session({}))).toThrow(
    'OS credential encryption is unavailable',
  );
  expect(credentials.readSecureAuth()).toBeNull();
  // ENOENT shows that not even the folder was created.
  expect(() => readdirSync(app.folders.userData)).toThrow('ENOENT');
});

test('a sign-in that is renewed on a full disk serves until somebody signs out', async () => {
  let isFull = false;
  // Reads `isFull` at each call, so the first save succeeds and the renewal's save fails.
  const encrypt = (text: string) => {
    if (isFull) throw new Error('ENOSPC: no space left on device, write');
    return app.safeStorage.encrypt(text);
  };
  const credentials = createCredentials({ ...app, safeStorage: { ...app.safeStorage, encrypt } });
  credentials.saveSecureAuth(session({}));
  isFull = true;
  // The different `exp` makes this token differ from the stored one, so the checks can tell the
  // renewed session from the old.
  const access_token = testToken('usr_a', { exp: 2 });
  vi.stubGlobal('fetch', async () => Response.json({ access_token, refresh_token: 'next' }));
  const renewed = await credentials.refreshSecureAuth(testToken('usr_a'));
  vi.unstubAllGlobals();
  expect(renewed?.tokens?.access_token).toBe(access_token);
  // The file still holds the old tokens; the renewed ones are served from memory.
  expect(credentials.readSecureAuth()).toEqual(renewed);
  // Must drop both the session in memory and the file, or one of them would keep the user signed
  // in.
  credentials.clearSecureAuth();
  expect(credentials.readSecureAuth()).toBeNull();
});

test('five accounts are remembered, the latest first and each once', () => {
  const credentials = createCredentials(app);
  for (const name of ['a', 'b', 'c', 'd', 'e', 'f', 'C'])
    credentials.saveSecureAuth(session({}, `${name}@example.com`));
  credentials.clearSecureAuth();
  // The second call finds no file and must not throw.
  credentials.clearSecureAuth();
  // After f the list is f, e, d, c, b, with a pushed out as the sixth. 'C' counts as the c already
  // there and moves it to the front, giving c, f, e, d, b.
  expect(credentials.rememberedAccounts().map((email) => email[0])).toEqual([...'cfedb']);
  expect(credentials.readSecureAuth()).toBeNull();
});
