/*
 * Runs the lease pump together with the real token refresh against a stubbed fetch, and tries the
 * log on a real folder. The tests share the stored session, the list of events and two replaceable
 * replies, which are reset before each test. Fake timers drive the beats, so a test moves time on
 * and then counts requests and events.
 */
import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AuthRecord } from '../../common/bridge/sign-in.ts';
import { testApplication, testToken } from '../../tests/support/application.ts';
import { createAuthRefresh } from './auth-refresh.ts';
import { createUploadLeasePump, type LeaseEvent } from './upload-lease.ts';
import { createUploadLeaseLog } from './upload-lease-log.ts';

/**
 * The round goes into both tokens, so a refreshed session differs from the old one while its owner
 * stays the same.
 */
const sessionOf = (owner: string, round = 0): AuthRecord => ({
  tokens: {
    access_token: testToken(owner, { round }),
    refresh_token: `refresh ${round}`,
    token_type: 'bearer',
  },
  email: null,
});
const tokenOf = (session: AuthRecord | null) => session?.tokens?.access_token ?? '';

let stored: AuthRecord | null;
let events: LeaseEvent[];
let heartbeat: () => Promise<Response>;
let refreshReply: () => Promise<Response>;
/**
 * Looks up the reply on each call, so a test can swap heartbeat or refreshReply while a lease is
 * running.
 */
const service = vi.fn((address: string) =>
  address.endsWith('/auth/refresh') ? refreshReply() : heartbeat(),
);

const status = (code: number) => async () => new Response(null, { status: code });
const refreshed = (session: AuthRecord) => async () => Response.json(session.tokens);

const setUp = () => {
  const readAuth = () => stored;
  const writeAuth = (session: AuthRecord) => {
    stored = session;
  };
  const refresh = createAuthRefresh({ serviceUrl: '', readAuth, writeAuth });
  const pump = createUploadLeasePump({
    serviceUrl: '',
    readAuth,
    refreshAuth: refresh,
    report: (event) => events.push(event),
  });
  return { refresh, pump };
};

const lease = { jobId: 'job_A1-b_2', token: testToken('usr_a') };
/**
 * Exactly one beat interval; the async form also lets the promises behind the beat settle.
 */
const tick = () => vi.advanceTimersByTimeAsync(15_000);

beforeEach(() => {
  // Has to come before a pump starts, or its interval would run on real time.
  vi.useFakeTimers();
  vi.stubGlobal('fetch', service);
  // Forgets the counted calls but keeps the implementation.
  service.mockClear();
  stored = sessionOf('usr_a');
  events = [];
  heartbeat = status(200);
  refreshReply = refreshed(sessionOf('usr_a', 1));
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a lease is only for the signed-in account, once for each job', async () => {
  const { pump } = setUp();
  // The dot is outside the characters allowed in a job id.
  expect(pump.start({ ...lease, jobId: 'job_A1.b' })).toBe(false);
  expect(pump.start({ ...lease, token: testToken('usr_b') })).toBe(false);
  expect(pump.start(lease)).toBe(true);
  expect(pump.start(lease)).toBe(true);
  await tick();
  // One beat at each start and one from the timer that is left.
  expect(service).toHaveBeenCalledTimes(3);
  pump.stopAll();
  await tick();
  expect(service).toHaveBeenCalledTimes(3);
});

test('a lease beats on through failures and tells of each change once', async () => {
  const { pump } = setUp();
  heartbeat = () => Promise.reject(new TypeError('fetch failed'));
  pump.start(lease);
  await tick();
  heartbeat = status(503);
  await tick();
  heartbeat = status(200);
  await tick();
  // Four beats give three events: the second network error repeats the first and is left out, the
  // 503 is a new code, and the 200 reports the recovery from that last code.
  expect(events.map(({ event, code, previousError }) => [event, code ?? previousError])).toEqual([
    ['failed', 'heartbeat_network_error'],
    ['failed', 'heartbeat_http_503'],
    ['recovered', 'heartbeat_http_503'],
  ]);
  pump.stopAll();
});

test('a slow beat is not joined by a second one, and a stopped lease falls silent', async () => {
  const { pump } = setUp();
  let answer = (_response: Response) => {};
  heartbeat = () =>
    new Promise((resolve) => {
      answer = resolve;
    });
  pump.start(lease);
  // The interval fires while the first request is still open, and the busy lease skips it.
  await tick();
  expect(service).toHaveBeenCalledTimes(1);
  pump.stop(lease.jobId);
  // For a running lease a 401 would be reported and start a refresh; after the stop it must do
  // neither.
  answer(new Response(null, { status: 401 }));
  await tick();
  expect(service).toHaveBeenCalledTimes(1);
  expect(events).toEqual([]);
});

test.each([
  ['another account signs in', () => sessionOf('usr_b')],
  ['the user logs out', () => null],
])('a lease ends when %s', async (_case, next) => {
  const { pump } = setUp();
  pump.start(lease);
  // Lets the first beat finish under the old session, so that the change is met by the second.
  await vi.advanceTimersByTimeAsync(0);
  stored = next();
  await tick();
  // A second interval shows that the timer is gone: still one event, and no request beyond the
  // first beat's.
  await tick();
  expect(events).toEqual([{ jobId: lease.jobId, event: 'auth_changed' }]);
  expect(service).toHaveBeenCalledTimes(1);
});

test('whoever asks for the same refresh shares its request and its failure', async () => {
  const { refresh } = setUp();
  const old = tokenOf(stored);
  const both = await Promise.all([refresh(old), refresh(old)]);
  expect(both.map(tokenOf)).toEqual([tokenOf(stored), tokenOf(stored)]);
  expect(tokenOf(stored)).not.toBe(old);
  expect(service).toHaveBeenCalledTimes(1);
  // Too late for the flight: the stored session answers.
  expect(tokenOf(await refresh(old))).toBe(tokenOf(stored));
  expect(service).toHaveBeenCalledTimes(1);

  // Both calls now pass the current token, so the stored session cannot answer them and a request
  // is needed.
  refreshReply = status(500);
  const failures = await Promise.allSettled([refresh(tokenOf(stored)), refresh(tokenOf(stored))]);
  expect(failures.map((outcome) => outcome.status)).toEqual(['rejected', 'rejected']);
});

test('tokens of another account are never stored', async () => {
  const { refresh } = setUp();
  const before = stored;
  refreshReply = refreshed(sessionOf('usr_b', 1));
  await expect(refresh(tokenOf(before))).rejects.toThrow('auth_refresh_invalid_response');
  expect(stored).toBe(before);
  // A token whose owner is not the stored account gets null, not the stored session.
  expect(await refresh(testToken('usr_b'))).toBeNull();
});

test('a long log starts afresh and keeps one earlier file', () => {
  const app = testApplication();
  const file = join(app.folders.userData, 'logs/upload-lease.jsonl');
  mkdirSync(join(app.folders.userData, 'logs'), { recursive: true });
  // 300 KiB is over the log's limit of 256 KiB, so the next event moves this file aside, in place
  // of the older one.
  writeFileSync(file, 'x'.repeat(300 * 1024));
  writeFileSync(`${file}.previous`, 'older');
  createUploadLeaseLog(app.folders.userData, '1.2.3')({ jobId: 'job_1', event: 'auth_changed' });
  expect(readFileSync(file, 'utf8')).toMatch(
    /^\{"at":"[^"]+","version":"1.2.3","platform":"\w+","jobId":"job_1","event":"auth_changed"\}\n$/,
  );
  expect(statSync(`${file}.previous`).size).toBe(300 * 1024);
  app.remove();
});
