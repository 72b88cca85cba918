/*
 * Runs request, and the job calls built on it, against a stubbed fetch, window and navigator and a
 * session set by hand. Before each test the recorded calls are emptied and the two replaceable
 * functions, answer and refresh, get their defaults back. The fetch stub records a call and then
 * asks answer for the response; a token renewal goes through the desktop bridge stub to refresh. A
 * test therefore swaps one of the two, makes its call, and checks what was sent, what the caller
 * got or what the session holds.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AuthRecord } from '../../common/bridge/sign-in.ts';
import { testToken } from '../../tests/support/application.ts';
import { sanitizeErrorMessage } from '../shared/sanitize-error-message.ts';
import { cancelCloudJob, deleteCloudJob, getJob, listJobs, submitJob } from './jobs.ts';
import { getApiBase, platformWord, request } from './request.ts';
import { useSession } from './session.ts';

type Call = { url: string; options: RequestInit; headers: Record<string, string> };

let calls: Call[];
let answer: (call: Call) => Response | Promise<Response>;
let refresh: (sent: { accessToken: string }) => Promise<AuthRecord | null>;

const tokens = (access_token: string) => ({
  access_token,
  refresh_token: 'refresh',
  token_type: 'bearer',
});
/**
 * Both belong to the same user, but their texts must differ: byToken tells them apart by the
 * Authorization header alone.
 */
const [expired, fresh] = [testToken('usr_a'), testToken('usr_a', { exp: 2 })];
const reply = (status: number, body?: unknown) =>
  new Response(body === undefined ? null : JSON.stringify(body), { status });
const byToken = ({ headers }: Call) =>
  headers.Authorization === `Bearer ${fresh}` ? reply(200, { ok: true }) : reply(401, {});

beforeEach(() => {
  calls = [];
  answer = () => reply(200, {});
  refresh = async () => ({ tokens: tokens(fresh), email: null });
  // The accented letter and the 300 x's are there for the test of the version header, which has to
  // drop the one and cut the other.
  vi.stubGlobal('navigator', { platform: 'Linux x86_64', userAgent: `Tovix é ${'x'.repeat(300)}` });
  // The bridge calls refresh through a closure, so a test that assigns another function later is
  // still heard.
  vi.stubGlobal('window', {
    desktopBridge: { authSecureRefresh: (sent: { accessToken: string }) => refresh(sent) },
    tovixSettings: { serviceUrl: 'http://localhost:1' },
  });
  vi.stubGlobal('fetch', async (url: string, options: RequestInit) => {
    const call = { url, options, headers: options.headers as Record<string, string> };
    // Recorded before answer runs, so an answer can tell the first call by calls.length being 1.
    calls.push(call);
    return answer(call);
  });
  useSession.setState({ tokens: tokens(expired), email: 'a@example.com' });
});

afterEach(() => vi.unstubAllGlobals());

test('an action keeps its id when its call is repeated with a fresh token', async () => {
  answer = byToken;
  await deleteCloudJob('job_1', { origin: 'delete_confirmation_button' });
  const ids = calls.map(({ headers }) => headers['X-Tovix-Action-Id']);
  expect(ids).toHaveLength(2);
  expect(ids[0]).toMatch(/^[0-9a-f-]{36}$/);
  expect(ids[1]).toBe(ids[0]);
  expect(calls[1]?.headers).toMatchObject({
    'X-Tovix-Event-Trusted': 'unknown',
    'X-Tovix-Reason-Code': '',
  });
});

test('a call that learns of its expired token after another renewed it asks for no second one', async () => {
  answer = async (call) => {
    // The session is renewed while the first call is under way. That call still carried the old
    // token and gets a 401, but its repeat can use the new one at once.
    if (calls.length === 1) useSession.setState({ tokens: tokens(fresh) });
    return byToken(call);
  };
  refresh = vi.fn(refresh);
  await expect(request('/jobs')).resolves.toEqual({ ok: true });
  expect(refresh).not.toHaveBeenCalled();
});

// Each row gives what the refresh does, how many calls reach fetch and whether the session is
// marked as expired. A successful refresh allows one repeat, hence 2 and no third; only the
// refresh error that ends in 401 marks the session, while a 500 leaves it as it was.
test.each([
  ['the repeat is refused too', async () => ({ tokens: tokens(fresh), email: null }), 2, false],
  ['nobody is signed in any more', async () => null, 1, false],
  ['the refresh fails', () => Promise.reject(new Error('auth_refresh_http_500')), 1, false],
  ['the sign-in is over', () => Promise.reject(new Error('auth_refresh_http_401')), 1, true],
])('a 401 reaches the caller when %s', async (_case, refreshed, attempts, hasExpired) => {
  answer = () => reply(401, { detail: 'Sign in again.' });
  refresh = refreshed;
  await expect(request('/jobs')).rejects.toMatchObject({ status: 401, message: 'Sign in again.' });
  expect(calls).toHaveLength(attempts);
  expect(useSession.getState().hasExpired).toBe(hasExpired);
});

// A message inside detail is used as it is, a list is shown as JSON, and a text about the provider
// gives way to a general sentence. Without a body, the message is a fixed one and data is null.
test.each([
  [{ detail: { message: 'No such job' } }, 'No such job'],
  [{ detail: [{ loc: ['body'] }] }, '[{"loc":["body"]}]'],
  [{ detail: '', message: 'Full' }, 'Full'],
  [{ detail: 'Provider timed out' }, 'Something went wrong. Please try again.'],
  [undefined, 'request failed'],
])('a refusal with %j reads "%s"', async (body, message) => {
  answer = () => reply(409, body);
  const data = body ?? null;
  await expect(request('/jobs')).rejects.toMatchObject({ message, status: 409, data });
});

// Hebrew on its own is replaced by the fallback, but a Hebrew file or film name within an English
// sentence must survive, so the last two rows expect their own text back.
test.each([
  ['contact_sheets are missing', 'Sorry'],
  ['Invalid API-Key', 'Sorry'],
  ['שלום', 'Sorry'],
  ['שגיאה: חופה מחייבת קובץ מקליט', ''],
  ['The disk is full', 'The disk is full'],
  ...['Cannot read original media: חופה.mp4', '“חתונה של דנה ועומר” is in use'].map((own) => [
    own,
    own,
  ]),
])('users read "%s" as "%s"', (text, shown) => {
  expect(sanitizeErrorMessage(text, 'Sorry')).toBe(shown);
});

test('plain calls carry the client and no audit; an empty reply is null', async () => {
  answer = () => reply(204);
  await expect(request('/x', { method: 'POST', body: 0, auth: false })).resolves.toBeNull();
  const { headers, options } = calls[0] as Call;
  expect(options.body).toBeUndefined();
  // The accented letter goes and the spaces on both sides of it stay; 5 letters, 2 spaces and 233
  // x's make 240 characters.
  expect(headers['X-Tovix-App-Version']).toMatch(/^Tovix {2}x{233}$/);
  // The exact list also proves that no Authorization and no audit header slipped in.
  expect(Object.keys(headers)).toEqual([
    'Content-Type',
    'X-Tovix-Data-Version',
    'X-Tovix-Client-Platform',
    'X-Tovix-Client-Session',
    'X-Tovix-App-Version',
  ]);
});

test.each([
  ['darwin', 'macos'],
  ['Win32', 'windows'],
  ['', 'unknown'],
  ['FreeBSD amd64', 'freebsd amd64'],
])('the platform "%s" is sent as "%s"', (platform, word) => {
  expect(platformWord(platform)).toBe(word);
});

test('only a plain browser page may name another service', () => {
  vi.stubGlobal('localStorage', { getItem: () => 'http://localhost:2' });
  expect(getApiBase()).toBe('http://localhost:1');
  // With the bridge gone the page counts as a plain browser page, and the stored address wins over
  // the one in the settings.
  delete window.desktopBridge;
  expect(getApiBase()).toBe('http://localhost:2');
});

test('submitting names the skipped sources only when there are some', async () => {
  await submitJob('job_1');
  await submitJob('job_1', ['a.mp4']);
  expect(calls.map(({ options }) => options.body)).toEqual([
    undefined,
    '{"skippedSources":["a.mp4"]}',
  ]);
});

test('a cancel outlives a closing window and never fails its caller', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // A TypeError is what fetch rejects with when the network fails; cancelCloudJob must turn it
  // into a warning and null.
  answer = () => Promise.reject(new TypeError('Failed to fetch'));
  await expect(cancelCloudJob('job_1', { origin: 'window_unload' })).resolves.toBeNull();
  expect(calls[0]?.options.keepalive).toBe(true);
  expect(warned).toHaveBeenCalledWith('cancelCloudJob failed', expect.any(TypeError));
});

test.each([
  ['the list of jobs', listJobs],
  ['one job', () => getJob('job_1')],
])('%s may take its time, but a line that fell silent is given up', async (_what, ask) => {
  vi.useFakeTimers();
  // Eleven pieces that join to a JSON list of 0 to 9. At 15 seconds each, the whole reply takes
  // 165 seconds.
  const parts = ['[', ...Array.from({ length: 9 }, (_, index) => `${index},`), '9]'];
  const pauses = (lasting: number) => async (call: Call) => {
    const body = new TransformStream<Uint8Array, Uint8Array>();
    const writer = body.writable.getWriter();
    const send = async () => {
      for (const part of parts.slice(0, lasting)) {
        await new Promise((resolve) => setTimeout(resolve, 15_000));
        await writer.write(new TextEncoder().encode(part));
      }
      // A reply cut short is left open, so its reader meets silence and not an end.
      if (lasting === parts.length) await writer.close();
    };
    // The stubbed fetch does not heed the signal by itself, so an abort is passed on to the body
    // here, and reading it then fails with this error.
    call.options.signal?.addEventListener('abort', () => writer.abort(new Error('given up')));
    void send().catch(() => {});
    return new Response(body.readable);
  };
  const ended = () => ask().catch(({ message }: Error) => message);

  answer = pauses(parts.length);
  const whole = ended();
  // The fetch stub looks up answer when it is called, so the first request must have reached fetch
  // before this line replaces it.
  answer = pauses(3);
  const broken = ended();
  // The broken reply sends its last piece at 45 seconds and has 120 seconds of silence left in
  // which to be given up, while the whole one never pauses for more than 15.
  await vi.advanceTimersByTimeAsync(parts.length * 15_000);
  vi.useRealTimers();
  expect(await whole).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9]);
  expect(await broken).toBe('given up');
});
