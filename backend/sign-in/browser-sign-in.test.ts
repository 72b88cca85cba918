/*
 * Plays whole sign-ins against a local service, with a list of addresses in place of a browser and
 * form posts in place of a person. The watcher is a small Node script written by the test, which
 * logs what it is told. Short polling and grace times let cancelling, returning to the application
 * and timing out run in real time. The opened addresses are shared state, and creating an auth
 * object empties them.
 */
import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { type Service, startService } from '../../service/server.ts';
import { type TestApplication, testApplication } from '../../tests/support/application.ts';
import { type BrowserSession, createExternalBrowserSession } from './browser-session.ts';
import { type BrowserSignInOptions, createBrowserAuth } from './browser-sign-in.ts';

/** Against the real local service, with a program that speaks the lines of the real watcher. */

const POLL_MS = 40;
/**
 * How long the application may stay in front before an unfinished attempt is given up. The waits
 * below are multiples or fractions of it.
 */
const GRACE_MS = 250;

let app: TestApplication;
let service: Service;
let opened: string[];

beforeAll(async () => {
  app = testApplication();
  const dataFolder = join(app.folders.temp, 'service');
  service = await startService({ port: 0, dataFolder, control: true, mail: () => {} });
});

afterAll(async () => {
  await service.close();
  app.remove();
});

afterEach(() => vi.unstubAllGlobals());

const createAuth = (options: Partial<BrowserSignInOptions> = {}) => {
  opened = [];
  return createBrowserAuth({
    serviceUrl: service.address,
    endpoints: {
      google: `${service.address}/authorize/google`,
      apple: `${service.address}/authorize/apple`,
    },
    openExternal: async (address) => void opened.push(address),
    pollMs: POLL_MS,
    returnGraceMs: GRACE_MS,
    ...options,
  });
};

const browserOpened = () => vi.waitUntil(() => opened.length > 0);

/** What the person does on the page that opened. */
const answerPage = (answer: Record<string, string>) => {
  // The flow id comes from the opened address, as it would from the page's own form, so this works
  // only after the browser has opened.
  const flow = new URL(String(opened[0])).searchParams.get('flow') ?? '';
  return fetch(String(opened[0]), {
    method: 'POST',
    body: new URLSearchParams({ flow, ...answer }),
  });
};

const hasEnded = (id: number): boolean => {
  try {
    // Signal 0 sends nothing and only checks that the process exists; for one that is gone the
    // call throws.
    return !process.kill(id, 0);
  } catch {
    return true;
  }
};

/** A program of the test's own in place of the watcher; what it is told is kept in a file. */
const watcher = (name: string, program: string, startLimitMs = 30_000) => {
  // The script first notes its process id and then runs the given program, with say and hear at
  // hand. The name must differ between cases, since the logs are appended to. The generous start
  // limit keeps a slow start of Node from passing for a silent watcher.
  const [path, heard] = [join(app.folders.temp, name), join(app.folders.temp, `${name}.heard`)];
  writeFileSync(
    path,
    `#!${process.execPath}
const { appendFileSync } = require('node:fs');
appendFileSync(${JSON.stringify(`${path}.pid`)}, String(process.pid));
const say = (line) => process.stdout.write(line + '\\n');
const hear = (listener) => process.stdin.on('data', (text) => {
  appendFileSync(${JSON.stringify(heard)}, text);
  listener(String(text));
});
${program}
`,
  );
  chmodSync(path, 0o700);
  const openExternal = async (address: string) => void opened.push(address);
  return {
    openExternalSession: createExternalBrowserSession({
      openExternal,
      watchProgram: path,
      startLimitMs,
    }),
    heard: () => (existsSync(heard) ? readFileSync(heard, 'utf8') : ''),
    // On a busy machine it may be ended before it has noted who it is.
    ended: () =>
      !existsSync(`${path}.pid`) || hasEnded(Number(readFileSync(`${path}.pid`, 'utf8'))),
  };
};

const cancelled = { message: 'Sign-in cancelled.', code: 'AUTH_CANCELLED' };

test('the page in the browser signs in the application', async () => {
  const auth = createAuth();
  const signingIn = auth.start('google');
  await browserOpened();
  // A second start is refused while the first is pending and must not disturb it: the first still
  // succeeds below.
  await expect(auth.start('apple')).rejects.toThrow('Sign-in is already open.');
  await answerPage({ email: 'ana@example.com' });
  await expect(signingIn).resolves.toMatchObject({
    email: 'ana@example.com',
    email_verified: true,
    access_token: expect.any(String),
  });
});

test('whoever cancels and changes their mind, again and again, gets the last method', async () => {
  const auth = createAuth();
  const givenUp = (['google', 'apple'] as const).map((provider) => {
    // The expectation is attached before the cancel, so the rejection is handled from the
    // beginning.
    const attempt = expect(auth.start(provider)).rejects.toMatchObject(cancelled);
    void auth.cancel();
    return attempt;
  });
  const last = auth.start('google');
  await Promise.all(givenUp);
  await browserOpened();
  await answerPage({ email: 'ana@example.com' });
  await expect(last).resolves.toMatchObject({ email: 'ana@example.com' });
  // One address for three starts: the two attempts cancelled at once never reached the browser.
  expect(opened).toHaveLength(1);
});

test('declining on the page and cancelling in the application both end it as cancelled', async () => {
  const auth = createAuth();
  const declined = expect(auth.start('apple')).rejects.toMatchObject(cancelled);
  await browserOpened();
  await answerPage({ decline: 'yes' });
  await declined;

  // Emptied by hand because the same auth object is used again; otherwise the wait would end at
  // the first attempt's address.
  opened = [];
  const givenUp = expect(auth.start('apple')).rejects.toMatchObject(cancelled);
  await browserOpened();
  await auth.cancel();
  await givenUp;
  // The page has expired, so the cancel has reached the service and not just the application.
  const page = await fetch(String(opened[0]));
  expect(await page.text()).toContain('expired');
});

test('an attempt ends by itself after its time', async () => {
  await expect(createAuth({ timeoutMs: 200 }).start('google')).rejects.toMatchObject({
    message: 'Sign-in timed out. Please try again.',
    code: 'AUTH_TIMEOUT',
  });
});

test('coming back for a moment keeps the attempt; staying gives it up', async () => {
  const auth = createAuth();
  const givenUp = expect(auth.start('google')).rejects.toMatchObject(cancelled);
  await browserOpened();
  const left = Date.now();
  auth.onAppBlur();
  auth.onAppFocus();
  // Leaving again after 125 ms, half the grace time, has to stop the countdown. After 250 ms away
  // a full new one of 250 ms begins, so the attempt ends after 625 ms at the earliest; 10 ms are
  // allowed for timer inaccuracy.
  await new Promise((resolve) => setTimeout(resolve, GRACE_MS / 2));
  auth.onAppBlur();
  await new Promise((resolve) => setTimeout(resolve, GRACE_MS));
  auth.onAppFocus();
  await givenUp;
  expect(Date.now() - left).toBeGreaterThanOrEqual(GRACE_MS * 2.5 - 10);
});

test('who finished in the browser is signed in on return, however slow the line', async () => {
  const straight = fetch;
  vi.stubGlobal('fetch', async (...sent: Parameters<typeof fetch>) => {
    const response = await straight(...sent);
    // The completing reply is held back for 500 ms, twice the grace time. The return to the
    // application must therefore not cancel an attempt whose completion is under way.
    if (String(sent[0]).endsWith('/complete'))
      await new Promise((resolve) => setTimeout(resolve, GRACE_MS * 2));
    return response;
  });
  const auth = createAuth();
  const signingIn = auth.start('google');
  await browserOpened();
  auth.onAppBlur();
  await answerPage({ email: 'ana@example.com' });
  auth.onAppFocus();
  await expect(signingIn).resolves.toMatchObject({ email: 'ana@example.com' });
});

// The first three cases have a flow id of the accepted 43 characters and a wrong address. The last
// has the right address and an id one character short, so each case fails for a single reason.
test.each([
  ['another page', 'https://example.com/authorize/google', 'x'.repeat(43)],
  ['a longer path', 'http://provider.test/google/more', 'x'.repeat(43)],
  ['a user name', 'http://me@provider.test/google', 'x'.repeat(43)],
  ['a short flow id', 'http://provider.test/google', 'x'.repeat(42)],
])('no browser opens for %s', async (_case, authorization_url, flow_id) => {
  vi.stubGlobal('fetch', async () => Response.json({ authorization_url, flow_id }));
  const google = 'http://provider.test/google';
  const auth = createAuth({ endpoints: { google, apple: google } });
  await expect(auth.start('google')).rejects.toThrow('Invalid sign-in response.');
  expect(opened).toEqual([]);
});

test('closing the watched window gives the attempt up', async () => {
  const { openExternalSession, heard } = watcher(
    'closing',
    `say('ready'); hear((text) => { if (text.includes('opened')) { say('tracking'); say('closed'); } });`,
  );
  await expect(createAuth({ openExternalSession }).start('google')).rejects.toMatchObject(
    cancelled,
  );
  // The program hears "opened" once the browser is open, and "finish" because its report of a
  // closed window closes the session.
  await vi.waitUntil(() => heard() === 'opened\nfinish\n');
});

// A tracked window keeps a Google attempt alive when the person returns to the application, but
// not an Apple one, which ends after the grace time as if unwatched.
test.each([
  ['google', true],
  ['apple', false],
] as const)('returning during a watched %s sign-in keeps it: %s', async (provider, kept) => {
  const { openExternalSession } = watcher(
    `tracking-${provider}`,
    `say('ready'); hear((text) => { if (text.includes('opened')) say('tracking'); });`,
  );
  let session: BrowserSession | undefined;
  const auth = createAuth({
    // Wrapped only to get hold of the session, so that the test can wait until the window is
    // tracked before it leaves and returns.
    openExternalSession: async (...asked) => {
      session = await openExternalSession(...asked);
      return session;
    },
  });
  const outcome = auth.start(provider).then(
    () => 'signed in',
    (error: Error) => error.message,
  );
  await vi.waitUntil(() => session?.tracksWindow());
  auth.onAppBlur();
  auth.onAppFocus();
  if (kept) {
    // Waits 100 ms beyond the grace time before answering, so an attempt that was wrongly counting
    // down would already have ended.
    await new Promise((resolve) => setTimeout(resolve, GRACE_MS + 100));
    await answerPage({ email: 'ana@example.com' });
  }
  expect(await outcome).toBe(kept ? 'signed in' : 'Sign-in cancelled.');
});

// Four ways to lose the watcher: the start limit of one second, its own word, 5,000 characters
// without a line end against a limit of 4,096, and its exit. The first program ignores its input
// and has to be killed.
test.each([
  ['says nothing', 'setInterval(() => {}, 1000);'],
  ['cannot watch', `say('unavailable'); hear(() => {});`],
  ['babbles', `process.stdout.write('x'.repeat(5000)); hear(() => {});`],
  ['ends at once', 'process.exit(1);'],
])('the browser opens without a watcher that %s', async (what, program) => {
  const { openExternalSession, heard, ended } = watcher(what.replaceAll(' ', '-'), program, 1000);
  const signingIn = createAuth({ openExternalSession }).start('google');
  await browserOpened();
  await answerPage({ email: 'ana@example.com' });
  await expect(signingIn).resolves.toMatchObject({ email: 'ana@example.com' });
  // The session was closed before the browser opened, so the program is not told of it. It must
  // also be gone afterwards, whichever way it failed.
  expect(heard()).not.toContain('opened');
  await vi.waitUntil(ended);
});
