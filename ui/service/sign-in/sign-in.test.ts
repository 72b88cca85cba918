/*
 * Drives the sign-in logic without rendering anything: the tests open a sign-in on fake service
 * functions, call the actions and read the form state. openWith prepares the fakes and the
 * starting state, and idle waits for a running action to end. Several tests keep a promise's
 * resolve function in a variable, which lets them place an event, such as leaving the screen,
 * between a request and its answer.
 */
import { expect, test, vi } from 'vitest';
import type { SignInResult } from '../../../common/bridge/sign-in.ts';
import { cancelBrowserSignIn, signInWithBrowser } from './browser.ts';
import { PASSWORD_ONLY } from './client.ts';
import { moveTo, type SignInForm, typeCode, typePassword } from './form.ts';
import { fillSavedPassword, lookForSavedPassword } from './passwords.ts';
import { createSignIn, openScreen, type SignInService } from './sign-in.ts';
import { complaintAbout, submit } from './submit.ts';

const tokens: SignInResult = {
  access_token: 'a',
  refresh_token: 'r',
  token_type: 'bearer',
  email_verified: true,
};
const EMAIL = 'ana@example.com';

/**
 * Fakes given by a test override the defaults because they are spread last. `start` is applied
 * after openScreen, so it wins over what opening has put into the form. The cast hides functions
 * that a test did not supply; calling one of those throws.
 */
const openWith = (service: Partial<SignInService>, start: Partial<SignInForm> = {}) => {
  const onAuthed = vi.fn();
  const fakes = {
    getAccessToken: () => null,
    selectedAccount: () => EMAIL,
    options: async () => PASSWORD_ONLY,
    cancelSocial: vi.fn(async () => {}),
    accept: vi.fn(async (result: SignInResult) => result),
    activate: vi.fn(async () => {}),
    offerPasswordSave: async () => true,
    ...service,
  };
  const signIn = createSignIn(fakes as unknown as SignInService, onAuthed);
  const leave = openScreen(signIn);
  signIn.form.setState(start);
  return { signIn, form: signIn.form, fakes, onAuthed, leave };
};

/**
 * Returns at once if `busy` is already false, so call it after the action has started; the actions
 * set `busy` before their first wait.
 */
const idle = (form: ReturnType<typeof openWith>['form']) =>
  vi.waitFor(() => expect(form.getState().busy).toBe(false));

test('what a cancelled browser sign-in brings later is not taken', async () => {
  // A placeholder until `social` is called and stores the real resolve function here.
  let finish = (_result: SignInResult) => {};
  const { signIn, form, fakes, onAuthed } = openWith({
    social: () => new Promise((resolve) => (finish = resolve)),
  });
  signInWithBrowser(signIn, 'google');
  expect(form.getState()).toMatchObject({ step: 'social', busy: true });
  cancelBrowserSignIn(signIn);
  expect(form.getState()).toMatchObject({ step: 'entry', busy: false });
  finish(tokens);
  // Lets the pending promise callbacks run first. Without this wait the checks below would pass
  // before the late result had a chance to do harm.
  await new Promise(setImmediate);
  expect(form.getState().step).toBe('entry');
  expect(fakes.accept).not.toHaveBeenCalled();
  expect(onAuthed).not.toHaveBeenCalled();
});

// After the label and the result, the columns give the expected step, the argument of `activate`
// and the number of `onAuthed` calls.
test.each([
  ['verified', tokens, 'finishing', 'editor', 1],
  ['not yet verified', { ...tokens, email_verified: false }, 'verify', 'verify', 0],
] as const)('a browser sign-in of an account %s', async (_kind, result, step, shown, entered) => {
  const { signIn, form, fakes, onAuthed, leave } = openWith({ social: async () => result });
  signInWithBrowser(signIn, 'apple');
  await idle(form);
  expect(form.getState().step).toBe(step);
  expect(fakes.activate).toHaveBeenCalledWith(shown);
  expect(onAuthed).toHaveBeenCalledTimes(entered);
  // Leaving after the browser sign-in has ended must not cancel it any more.
  leave();
  expect(fakes.cancelSocial).not.toHaveBeenCalled();
});

test('ways to sign in that a bad line hid are offered once it is better', async () => {
  vi.useFakeTimers();
  const options = vi.fn(async () => ({ ...PASSWORD_ONLY, google: true }));
  // Only the first answer lacks Google; later calls fall back to the implementation above.
  options.mockResolvedValueOnce(PASSWORD_ONLY);
  const { form, leave } = openWith({ options });
  // Advancing by 0 ms moves no clock but lets the first options request settle under fake timers.
  await vi.advanceTimersByTimeAsync(0);
  expect(form.getState()).toMatchObject({ optionsLoaded: true, options: { google: false } });
  // A minute is enough for one further request, and the count of 2 shows that asking stops once
  // the answer is better.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(form.getState().options.google).toBe(true);
  expect(options).toHaveBeenCalledTimes(2);
  leave();
  vi.useRealTimers();
});

test('an action that outlives the screen enters nobody', async () => {
  let finish = (_result: SignInResult) => {};
  const { signIn, onAuthed, leave } = openWith(
    { login: () => new Promise((resolve) => (finish = resolve)) },
    { step: 'password', password: 'a password' },
  );
  // The order is the point: the login is under way, the screen closes, and only then do the tokens
  // arrive.
  submit(signIn);
  leave();
  finish(tokens);
  await new Promise(setImmediate);
  expect(onAuthed).not.toHaveBeenCalled();
});

test('a saved password does not overwrite what was typed meanwhile', async () => {
  let load = (_saved: { email: string; password: string }) => {};
  const { signIn, form } = openWith(
    { loadPassword: () => new Promise((resolve) => (load = resolve)) },
    { step: 'password' },
  );
  fillSavedPassword(signIn);
  // Typed while the load is pending, which changes the password generation that fillSavedPassword
  // compares.
  typePassword(form, 'm');
  load({ email: EMAIL, password: 'the saved one' });
  await idle(form);
  expect(form.getState().password).toBe('m');
});

test('a saved password that no longer signs in is forgotten', async () => {
  const forgetPassword = vi.fn(async () => {});
  const { signIn, form } = openWith(
    {
      passwordSavingAvailable: async () => true,
      passwordStatus: async () => ({ saved: true }),
      // The upper-case address shows that the comparison ignores case; otherwise the password
      // would not be filled in.
      loadPassword: async () => ({ email: EMAIL.toUpperCase(), password: 'the saved one' }),
      login: () => Promise.reject(Object.assign(new Error('Wrong credentials'), { status: 401 })),
      forgetPassword,
    },
    { step: 'password' },
  );
  await lookForSavedPassword(signIn);
  expect(form.getState().savedPasswordOffered).toBe(true);
  // Filling marks the password as coming from the store. Without that mark the rejected login
  // below would leave the saved one alone.
  fillSavedPassword(signIn);
  await idle(form);
  expect(form.getState().password).toBe('the saved one');
  submit(signIn);
  await idle(form);
  expect(forgetPassword).toHaveBeenCalledWith(EMAIL);
  expect(form.getState()).toMatchObject({
    password: '',
    savedPasswordOffered: false,
    error: 'Wrong email or password.',
  });
});

test('a new account is named after its address, which travels without its blanks', async () => {
  const register = vi.fn(async () => tokens);
  const { signIn, form, onAuthed } = openWith(
    { register },
    {
      step: 'create-password',
      email: `  ${'a'.repeat(90)}@example.com `,
      password: '0123456789',
      confirmation: '0123456789',
    },
  );
  submit(signIn);
  await idle(form);
  // The 90 letters before the @ are cut to 80 for the name, while the address keeps its full
  // length and loses only the outer blanks.
  expect(register).toHaveBeenCalledWith(
    `${'a'.repeat(90)}@example.com`,
    '0123456789',
    'a'.repeat(80),
    false,
  );
  expect(onAuthed).toHaveBeenCalledOnce();
});

test('a code is sent instead of asking for a password where the service offers codes', async () => {
  const startCode = vi.fn(async () => ({ flow_id: 'one', resend_after: 0 }));
  const { signIn, form } = openWith({
    options: async () => ({ ...PASSWORD_ONLY, email_code: true }),
    startCode,
  });
  await vi.waitFor(() => expect(form.getState().optionsLoaded).toBe(true));
  submit(signIn);
  await idle(form);
  expect(startCode).toHaveBeenCalledWith('email', EMAIL, 'signin');
  expect(form.getState().step).toBe('code');
  // The service asked for no delay, yet more than 29 seconds remain, so a `resend_after` of 0 does
  // not allow an immediate resend.
  expect(form.getState().resendAt - Date.now()).toBeGreaterThan(29_000);
  // Blanks and the dash are dropped, which leaves 1234567, and the seventh digit is cut off.
  typeCode(form, ' 12-34 567');
  expect(form.getState().code).toBe('123456');
  moveTo(form, 'entry');
  expect(form.getState()).toMatchObject({ code: '', email: EMAIL });
});

/**
 * The confirmation defaults to the password, so a row with one argument describes a matching pair.
 */
const passwords = (password: string, confirmation = password) => ({ password, confirmation });

// An empty string means no complaint. The long address is well formed but has 315 + 6 = 321
// characters and is refused. The 'password' row with "short" passes because length and
// confirmation count only where a password is being set; there 9 characters fail and 10 pass.
test.each<[Partial<SignInForm>, string]>([
  [{ step: 'entry', email: ' a@b.c ' }, ''],
  [{ step: 'entry', email: 'a@b' }, 'Please enter a valid email address.'],
  [{ step: 'entry', email: `${'a'.repeat(315)}@b.com` }, 'Please enter a valid email address.'],
  [{ step: 'code', code: '12345' }, 'Enter the 6-digit code.'],
  [{ step: 'password' }, 'Enter your password.'],
  [{ step: 'password', ...passwords('short', '') }, ''],
  [
    { step: 'new-password', ...passwords('123456789') },
    'Use at least 10 characters for your password.',
  ],
  [
    { step: 'create-password', ...passwords('1234567890', '1234567891') },
    'Your passwords do not match. Please try again.',
  ],
  [{ step: 'new-password', ...passwords('1234567890') }, ''],
])('%o: "%s"', (change, complaint) => {
  const { form } = openWith({});
  // The changes are laid over a copy of the state, so complaintAbout is tested on its own and
  // nothing is submitted.
  expect(complaintAbout({ ...form.getState(), ...change })).toBe(complaint);
});
