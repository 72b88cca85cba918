/*
 * Drives the password store over a real file in a temporary folder, with a mock in place of the
 * system's prompt. The platform is given as darwin by default, so the tests do not depend on the
 * machine they run on. They follow one saved password through save, load, status and forget, and
 * then cover refused prompts, overlapping calls, bad input, a damaged file and systems where
 * saving is not offered.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type TestApplication, testApplication } from '../../tests/support/application.ts';
import { createPasswordStore, type PasswordStoreOptions } from './password-store.ts';

let app: TestApplication;
let file: string;
/**
 * Settling without an error stands for a user who agreed, a rejection for one who dismissed the
 * prompt.
 */
const userPresence = vi.fn(async () => {});

/**
 * The options are spread last, so a test can replace any default, even with null.
 */
const store = (options: Partial<PasswordStoreOptions> = {}) =>
  createPasswordStore({
    safeStorage: app.safeStorage,
    file,
    platform: 'darwin',
    userPresence,
    ...options,
  });

const ana = { email: 'ana@example.com', password: 'a long password' };

beforeEach(() => {
  app = testApplication();
  file = join(app.folders.userData, 'password.secure');
  userPresence.mockReset();
});
afterEach(() => app.remove());

test('a saved password fills in for its own account, and the next account replaces it', async () => {
  const passwords = store();
  await passwords.save({ ...ana, email: ' Ana@Example.com ', consent: true });
  expect(await passwords.load('ANA@example.com')).toEqual(ana);
  expect(await passwords.status(ana.email, 'another')).toEqual({ saved: true, matches: false });
  // Forgetting another account's address leaves Ana's password where it is.
  expect(await passwords.forget('ben@example.com')).toEqual({ removed: false });

  await passwords.save({ email: 'ben@example.com', password: 'other', consent: true });
  // The store holds one password: after Ben's is saved, even Ana's correct one no longer matches.
  expect(await passwords.status(ana.email, ana.password)).toEqual({ saved: false, matches: false });
  expect(await passwords.forget('ben@example.com')).toEqual({ removed: true });
  expect(await passwords.forget('ben@example.com')).toEqual({ removed: false });
});

test('the user is asked before anybody looks, and a refusal gives nothing away', async () => {
  const passwords = store();
  await passwords.save({ ...ana, consent: true });
  // The prompt appears although nothing is saved for Ben. A missing password and a refused prompt
  // both give null, so the caller cannot tell them apart.
  expect(await passwords.load('ben@example.com')).toBeNull();
  expect(userPresence).toHaveBeenCalledWith('fill your saved Tovix password');
  userPresence.mockRejectedValue(new Error('dismissed'));
  expect(await passwords.load(ana.email)).toBeNull();
});

test('what is asked for during a prompt waits for its answer', async () => {
  const passwords = store();
  await passwords.save({ ...ana, consent: true });
  // Filled in by the promise below, whose executor runs at once; the prompt stays open until it is
  // called.
  let answer = () => {};
  userPresence.mockReturnValue(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const loading = passwords.load(ana.email);
  // Asked for while the load still waits on the prompt. If it ran ahead, the password would be
  // gone before the load could return it.
  const forgetting = passwords.forget(ana.email);
  // Answering waits until the prompt has really been opened.
  await vi.waitUntil(() => userPresence.mock.calls.length > 0);
  answer();
  expect(await loading).toEqual(ana);
  expect(await forgetting).toEqual({ removed: true });
});

// Consent must be the boolean true, not its text; 129 characters are too many for a password; and
// an address needs more than a bare name after the @.
test.each([
  [{ ...ana, consent: 'true' as unknown as boolean }, 'Password saving was not approved.'],
  [{ ...ana, password: 'x'.repeat(129), consent: true }, 'Password saving was not approved.'],
  [{ ...ana, email: 'ana@example', consent: true }, 'Invalid email.'],
])('%j is not saved', async (given, message) => {
  const passwords = store();
  await expect(passwords.save(given)).rejects.toThrow(message);
  expect((await passwords.status(ana.email)).saved).toBe(false);
});

test('a damaged file is nobody’s password', async () => {
  const passwords = store();
  await passwords.save({ ...ana, consent: true });
  writeFileSync(file, 'x'.repeat(20_000));
  expect(await passwords.load(ana.email)).toBeNull();
  // Loading treats the damaged file as no password, but forgetting must not report a removal it
  // could not carry out, so it rejects.
  await expect(passwords.forget(ana.email)).rejects.toThrow('Could not remove the saved password.');
});

// Either lack is enough: a platform other than the default darwin, or no way to ask the user.
test.each([{ platform: 'linux' as const }, { userPresence: null }])(
  'nothing is offered with %j',
  async (options) => {
    const passwords = store(options);
    expect(passwords.available()).toBe(false);
    await expect(passwords.save({ ...ana, consent: true })).rejects.toThrow(
      'Secure password saving is unavailable.',
    );
    // Loading answers null where saving rejects, so a page can try to fill in without handling an
    // error.
    expect(await passwords.load(ana.email)).toBeNull();
  },
);
