/*
 * The page's account, job and request modules run here in one process with the sign-in handlers
 * and a service on a free port. Two accounts are registered once; before each test the application
 * starts anew over the same folders, Ana signs in, and the global fetch is wrapped to note
 * addresses and hold back refresh replies. Page and handlers both send through that wrapper, so
 * the tests count what went out on either side. The folders, and with them the remembered
 * accounts, carry over from test to test.
 */
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settingsFrom } from '../../common/settings.ts';
import { type Service, startService } from '../../service/server.ts';
import { createSafeStorage } from '../../shell/safe-storage.ts';
import { type TestApplication, testApplication } from '../../tests/support/application.ts';
import { bridgeTo } from '../../tests/support/bridge.ts';
import { startUploadLease } from '../../ui/projects/uploads/upload-lease.ts';
import { login, register } from '../../ui/service/account.ts';
import { listJobs } from '../../ui/service/jobs.ts';
import { request } from '../../ui/service/request.ts';
import {
  getAccessToken,
  getEmail,
  getUserId,
  hydrateAuth,
  logout,
  useSession,
} from '../../ui/service/session.ts';
import { signInChannels } from './channels.ts';
import { createCredentials } from './credentials.ts';

/** The page's service client over the real bridge and handlers, against the real local service. */

const PASSWORD = 'a long password';

let service: Service;
let folder: TestApplication;
/**
 * Replaced at each startPage, while the folders stay those of `folder`; what the next start still
 * knows must therefore have come from disk.
 */
let app: TestApplication;
/**
 * Addresses requested since the sign-in in beforeEach, control calls included.
 */
let sent: string[];
/** The reply to a token refresh arrives once this has settled. */
let refreshReply: Promise<void>;

/** A new start of the application over the same folders. */
const startPage = (): void => {
  const { folders } = folder;
  const settings = settingsFrom({ TOVIX_SERVICE_URL: service.address });
  const safeStorage = createSafeStorage(join(folders.keys, 'safe-storage.key'));
  const credentials = createCredentials({ folders, settings, safeStorage });
  app = { ...folder, settings, safeStorage, credentials };
  vi.stubGlobal('navigator', { platform: 'Linux x86_64', userAgent: 'Tovix test' });
  vi.stubGlobal('localStorage', { getItem: () => null, removeItem: () => {} });
  vi.stubGlobal('window', {
    desktopBridge: bridgeTo(app, signInChannels),
    tovixSettings: settings,
  });
  // The session store belongs to the module and would outlive the new application, so it is
  // emptied by hand; otherwise a restart would seem to keep the sign-in without reading its file.
  useSession.setState({ tokens: null, email: null, hydrated: false });
};

const control = (path: string, body: unknown = {}) =>
  fetch(`${service.address}/control/${path}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });

/** A call whose token has expired, held where its refresh is under way. */
const callDuringRefresh = async () => {
  await control('expire-tokens');
  let answer = () => {};
  // Set before the call goes out, because the fetch wrapper reads this variable as soon as the
  // service has replied.
  refreshReply = new Promise((resolve) => {
    answer = resolve;
  });
  const call = listJobs();
  await vi.waitUntil(() => callsTo('/auth/refresh').length > 0);
  // The pending call travels inside an object: returned bare, it would be awaited by this async
  // function, which would then never finish before `answer` is called.
  return { call, answer };
};

/**
 * Matching the end keeps '/jobs' from counting longer addresses such as a job's
 * '/upload-heartbeat'.
 */
const callsTo = (path: string) => sent.filter((address) => address.endsWith(path));

beforeAll(async () => {
  folder = testApplication();
  const dataFolder = join(folder.folders.temp, 'service');
  service = await startService({ port: 0, dataFolder, control: true, mail: () => {} });
  startPage();
  await register('ana@example.com', PASSWORD, 'Ana');
  await register('ben@example.com', PASSWORD, 'Ben');
});

afterAll(async () => {
  // Closed before the folders go, since the service keeps its data in one of them.
  await service.close();
  folder.remove();
});

beforeEach(async () => {
  startPage();
  await login('ana@example.com', PASSWORD);
  // Emptied and wrapped after the login, so that its requests are not in the counts. The wrapper
  // goes over the plain fetch that afterEach restored; without that restoring, wrappers would pile
  // up.
  sent = [];
  refreshReply = Promise.resolve();
  const realFetch = globalThis.fetch;
  vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
    sent.push(address);
    const response = await realFetch(address, options);
    // The service has already handled the refresh here; just the news of it is late, which is the
    // gap the logout and account tests act in.
    if (address.endsWith('/auth/refresh')) await refreshReply;
    return response;
  });
});

afterEach(() => {
  app.quit();
  vi.unstubAllGlobals();
});

test('the sign-in survives a restart, and its file is unreadable text for its user alone', async () => {
  const token = String(getAccessToken());
  startPage();
  await hydrateAuth();
  expect([getAccessToken(), getEmail()]).toEqual([token, 'ana@example.com']);

  for (const name of ['auth.secure', 'accounts.secure']) {
    const file = join(folder.folders.userData, name);
    // The mask drops the file type bits: 0o100600 & 0o777 is 0o600, read and write for the owner
    // alone.
    expect(statSync(file).mode & 0o777).toBe(0o600);
    // latin1 turns each byte into one character, so encrypted bytes can be searched as text. 'eyJ'
    // is how a JSON object starting with a quoted key begins in base64, and so how a plain JWT
    // would show.
    expect(readFileSync(file, 'latin1')).not.toMatch(/ana@example|access_token|emails|eyJ/);
  }
});

test('calls that meet an expired token together refresh it once and all succeed', async () => {
  await control('expire-tokens');
  const lists = await Promise.all([listJobs(), listJobs(), listJobs()]);
  expect(lists).toEqual([[], [], []]);
  expect(callsTo('/auth/refresh')).toHaveLength(1);
  // Three calls refused with the old token and the same three repeated with the new one make six.
  expect(callsTo('/jobs')).toHaveLength(6);
  expect(app.credentials.readSecureAuth()?.tokens?.access_token).toBe(getAccessToken());
});

test('a logout during a refresh wins over its reply', async () => {
  const { call, answer } = await callDuringRefresh();
  // The logout completes before the held reply is let through; the late tokens must then neither
  // sign the user in again nor send the job call a second time.
  await logout();
  answer();
  await expect(call).rejects.toMatchObject({ status: 401 });
  expect(getAccessToken()).toBeNull();
  expect(app.credentials.readSecureAuth()).toBeNull();
  expect(callsTo('/jobs')).toHaveLength(1);
});

test('what one account asked for is not repeated in the name of the next', async () => {
  const { call, answer } = await callDuringRefresh();
  await login('ben@example.com', PASSWORD);
  answer();
  // Ana's call fails with its first 401 although a valid token, Ben's, is at hand: repeating it
  // would list his jobs for her request.
  await expect(call).rejects.toMatchObject({ status: 401 });
  expect(getEmail()).toBe('ben@example.com');
  expect(app.credentials.currentLocalProjectOwnerId()).toBe(getUserId());
});

test('an upload lease outlives its token, and page and lease share one refresh', async () => {
  const job = await request<{ jobId: string }>('/jobs', {
    method: 'POST',
    body: { name: 'Film', files: [{ filename: 'a.mp4', size: 1, content_type: 'video/mp4' }] },
  });
  await control('expire-tokens');
  const log = join(folder.folders.userData, 'logs/upload-lease.jsonl');
  const stop = startUploadLease(job.jobId);
  // The first heartbeat meets the expired token and is refused; the second goes out after the
  // refresh.
  await vi.waitUntil(() => callsTo('/upload-heartbeat').length === 2);
  await listJobs();
  expect(callsTo('/auth/refresh')).toHaveLength(1);
  // One JSON object stands on each line. Trimming removes the last line break, which would
  // otherwise leave an empty piece that JSON.parse rejects.
  const lines = readFileSync(log, 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line));
  expect(lines).toMatchObject([{ jobId: job.jobId, event: 'auth_refresh_required', status: 401 }]);
  expect(statSync(log).mode & 0o777).toBe(0o600);
  stop();
});

test('accounts are remembered through a logout, the latest first', async () => {
  await login('ben@example.com', PASSWORD);
  await logout();
  // Earlier tests may have left both names in the list already; signing in again moves a name to
  // the front.
  expect(await window.desktopBridge?.authAccountList()).toEqual([
    'ben@example.com',
    'ana@example.com',
  ]);
});

test('a browser sign-in stays held until the page has shown what came of it', async () => {
  const { authBrowserStart, authBrowserReady, authBrowserCancel } = bridgeTo(app, signInChannels);
  // An unknown provider is refused before any request, so the attempt ends at once without opening
  // a browser, yet its hold remains.
  const start = () => authBrowserStart('elsewhere' as 'google');
  const first = await start();
  expect(first.error).toBe('Unknown sign-in method.');
  expect(await start()).toEqual({ error: 'Sign-in is already open.' });
  expect(await authBrowserReady('another')).toEqual({ ok: false });
  expect(await authBrowserReady(String(first.attempt))).toEqual({ ok: true });
  const next = await start();
  expect(next.attempt).not.toBe(first.attempt);
  await authBrowserCancel();
  // The cancel has released the hold, so even the right id no longer counts.
  expect(await authBrowserReady(String(next.attempt))).toEqual({ ok: false });
});
