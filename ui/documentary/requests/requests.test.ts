/*
 * Runs the requests for speeches and pictures, the availability check, the upload of a film and
 * the preparation of a build against a page that plays the service. A test sets what the page
 * answers, moves a fake clock over pauses and time limits, and then looks at the result and at the
 * calls that the page noted. The storage is one map that lasts through a test, so a second request
 * there finds what the first one kept, as after a reload.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BrollSelection, DocumentaryPlan } from '../../../common/films/documentary.ts';
import { type CloudPage, openCloudPage, silence } from '../../../tests/support/cloud-page.ts';

/**
 * Hoisted above the imports, which would otherwise be evaluated first: a module that takes hold of
 * the storage while it loads must find this one.
 */
const { stored } = vi.hoisted(() => {
  const stored = new Map<string, string>();
  const localStorage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => void stored.set(key, text),
    removeItem: (key: string) => void stored.delete(key),
  };
  // Whoever is loaded now keeps it; files that are tested later in this process do not.
  vi.stubGlobal('localStorage', localStorage);
  return { stored };
});

import { documentaryEditFromDraft } from '../model/edit.ts';
import { createDocumentaryAvailability } from './availability.ts';
import { prepareDocumentaryGeneration } from './prepare-generation.ts';
import { requestDocumentary } from './request-documentary.ts';
import { uploadDocumentaryFilm } from './upload-film.ts';

/**
 * That it is not retryable matters within the request too: it is thrown inside the polling loop,
 * whose catch lets only final errors out and would otherwise ask on.
 */
const UNAVAILABLE = { message: 'Sound unavailable', code: 'SOUND_UNAVAILABLE', retryable: false };

let page: CloudPage;

// The clock is faked before a request can set a timer or read the time. Clearing the map, instead
// of making a new one, keeps the storage that loaded modules already hold in use.
beforeEach(() => {
  vi.useFakeTimers();
  stored.clear();
  page = openCloudPage();
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** A service that answers each poll as told; every retry gets an id of its own. */
const serve = (results: unknown[]) => {
  page.answers = ({ method, path }) => {
    // The first call gets the same id every time, so asking again finds the attempt stored under
    // it. A retry's id is the end of its random token.
    if (method === 'POST') return { id: path.includes('?retry=') ? path.slice(-8) : 'first' };
    // The list is read at each poll, not copied: a test may add to it while a request waits. Once
    // it is empty the service stays at work, and polling goes on.
    return results.shift() ?? { status: 'working' };
  };
};
const ask = () => {
  const answer = requestDocumentary('speech', { types: ['Vows'], sources: [] });
  // A request may fail while the clock is still being moved, before the test awaits it. This keeps
  // that from counting as an unhandled rejection; the returned promise still rejects.
  answer.catch(() => {});
  return answer;
};
const posts = () => page.calls.filter(({ method }) => method === 'POST').map(({ path }) => path);
const FAILED = { status: 'failed' };
const DONE = { status: 'done', result: { excerpts: [], eligible: [] } };
const refusal = (status: number) => new Response('{}', { status });

test('a choice that failed twice is asked for a third time, each time as a new one', async () => {
  // A failed choice is retried without a pause, while a 500 or 503 only costs a wait of 4 seconds
  // before the same id is polled again. Two such waits make the 8000 milliseconds below.
  serve([FAILED, refusal(500), FAILED, refusal(503), DONE]);
  const answer = ask();
  await vi.advanceTimersByTimeAsync(8000);
  await expect(answer).resolves.toEqual(DONE.result);
  // The first question and two retries, whose paths differ by their tokens.
  expect(new Set(posts()).size).toBe(3);
});

test('what failed three times fails at once when it is asked for again, but not for ever', async () => {
  serve([FAILED, FAILED, FAILED]);
  await expect(ask()).rejects.toMatchObject(UNAVAILABLE);
  page.calls.length = 0;
  await expect(ask()).rejects.toMatchObject(UNAVAILABLE);
  // Only the question itself, which brings the id; the failure noted under that id ends the
  // request before any poll.
  expect(page.calls).toHaveLength(1);
  // Six minutes exceed the five for which a failure holds. Counting then starts at attempt 1
  // again, so one more failure leads to a retry and not to the end.
  vi.setSystemTime(Date.now() + 6 * 60_000);
  serve([FAILED, DONE]);
  await expect(ask()).resolves.toEqual(DONE.result);
});

test.each(['refuses calls', 'is silent'])(
  'pictures are asked for until a service that %s for a minute answers',
  async (way) => {
    const selection: BrollSelection = { breaths: [], overlays: [] };
    serve([{ status: 'done', result: selection }]);
    // The page's own fetch, kept before the stub takes its place, so that calls after the minute
    // reach the answers above.
    const answered = fetch;
    const back = Date.now() + 60_000;
    vi.stubGlobal('fetch', async (url: string, options: RequestInit) => {
      if (Date.now() > back) return answered(url, options);
      if (way === 'is silent') return silence(options);
      throw new TypeError('Failed to fetch');
    });
    const question = { types: [], clips: [], candidates: [], images: [] };
    const answer = requestDocumentary('broll', {
      ...question,
      preferences: { text: '', images: [] },
    });
    await vi.advanceTimersByTimeAsync(90_000);
    await expect(answer).resolves.toEqual(selection);
  },
);

test('after a reload a retry goes on under the token that it was noted with', async () => {
  serve([FAILED]);
  const answerWithoutRetry = page.answers;
  // The retry is noted with its token before it is sent, and a 502 is not final: the request is
  // left pausing with an attempt that has no id yet.
  page.answers = (call) =>
    call.path.includes('?retry=') ? refusal(502) : answerWithoutRetry(call);
  void ask();
  await vi.advanceTimersByTimeAsync(100);
  const [, lost] = posts();
  // Drops the pause that the first request waits in, so it never goes on, as if its page were
  // gone. The storage stays.
  vi.clearAllTimers();
  page.calls.length = 0;
  serve([DONE]);
  await expect(ask()).resolves.toEqual(DONE.result);
  // The same token twice lets the service recognise the retry instead of beginning another.
  expect(posts()).toEqual(['/documentary/speech', lost]);
});

test.each([404, 401])('a refusal with %i is told at once', async (status) => {
  serve([refusal(status), refusal(status)]);
  // The clock is not moved here, so a request that paused before it gave up would never settle.
  await expect(ask()).rejects.toMatchObject({ status });
});

test('a service that falls silent or never ends is given up after an hour', async () => {
  serve([]);
  const fetched = vi.fn(fetch);
  let isSilent = true;
  vi.stubGlobal('fetch', (url: string, options: RequestInit) => {
    if (!isSilent || options.method === 'POST') return fetched(url, options);
    isSilent = false;
    return silence(options);
  });
  const answer = ask();
  await vi.advanceTimersByTimeAsync(59 * 60_000);
  // A poll every 4 seconds makes about 885 in 59 minutes; the margin leaves room for the one that
  // is met with silence.
  expect(fetched.mock.calls.length).toBeGreaterThan(800);
  await vi.advanceTimersByTimeAsync(2 * 60_000);
  await expect(answer).rejects.toMatchObject(UNAVAILABLE);
  // Running out of time notes no failure, unlike three failed attempts: whoever asks next is not
  // turned away.
  expect([...stored]).toEqual([]);
});

test('an answer that is there after a night in which the computer slept is taken', async () => {
  const results: unknown[] = [];
  serve(results);
  const answer = ask();
  await vi.advanceTimersByTimeAsync(8000);
  // The date jumps by eight hours without any timer firing, as in sleep. Measured by the date
  // alone, the limit of one hour would be long over.
  vi.setSystemTime(Date.now() + 8 * 60 * 60_000);
  await vi.advanceTimersByTimeAsync(8000);
  results.push({ status: 'done', result: 'speeches' });
  await vi.advanceTimersByTimeAsync(8000);
  expect(await answer).toBe('speeches');
});

test('a question or a film that the line swallows does not hold up its film for ever', async () => {
  const swallow = vi.fn((_url: string, options: RequestInit) => silence(options));
  vi.stubGlobal('fetch', swallow);
  // The expectations are attached before the clock moves, so both rejections are already handled
  // when they come.
  const ends = [ask(), uploadDocumentaryFilm('job_1', '/film.mp4')].map((wait) =>
    expect(wait).rejects.toThrow(),
  );
  await vi.waitFor(() => expect(swallow).toHaveBeenCalledTimes(2));
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  await Promise.all(ends);
});

test.each([
  [{ enabled: true, types: ['Speeches', 'Toasts'] }, 'known', true, ['Speeches']],
  [{ enabled: 'true', types: null }, 'known', false, []],
  [refusal(500), 'unreached', false, ['Interviews']],
])('a service that says %j', async (said, answer, enabled, types) => {
  page.answers = () => said;
  const availability = createDocumentaryAvailability();
  const stop = availability.follow();
  await vi.advanceTimersByTimeAsync(1);
  expect(availability.state.getState()).toEqual({ answer, enabled, types });
  stop();
  await vi.advanceTimersByTimeAsync(60_000);
  // The interval of 30 seconds would have asked twice more in this minute had it not been stopped.
  expect(page.calls).toHaveLength(1);
});

test('a service that is silent for a moment still makes the speech of a film', async () => {
  // In order: the first look of following, the question of knowing, and the look after 30 seconds.
  const answers = [refusal(502), { enabled: true, types: ['Vows'] }, refusal(502)];
  page.answers = () => answers.shift();
  const { state, follow, know } = createDocumentaryAvailability();
  const stop = follow();
  await vi.advanceTimersByTimeAsync(1);
  expect(state.getState().enabled).toBe(false);
  expect(await know()).toMatchObject({ enabled: true, types: ['Vows'] });
  await vi.advanceTimersByTimeAsync(30_000);
  // Shows that the last 502 was really fetched, so that what was known has outlasted it.
  expect(answers).toEqual([]);
  expect(state.getState().enabled).toBe(true);
  stop();
});

test('a film goes up once', async () => {
  page.answers = ({ path }) => (path.includes('/upload') ? { url: 'put:film' } : {});
  await uploadDocumentaryFilm('job 1', '/films/é.mp4');
  expect(page.puts).toEqual(['/films/é.mp4']);
  expect(posts()).toEqual([
    expect.stringMatching(/^\/documentary\/films\/job%201\/upload\?revision=[0-9a-f]{64}$/),
    expect.stringMatching(/^\/documentary\/films\/job%201\/complete\?revision=[0-9a-f]{64}$/),
  ]);
  page.answers = () => ({ complete: true });
  await uploadDocumentaryFilm('job 1', '/films/é.mp4');
  // Told that the film is complete, the second upload stops after one more post and puts nothing.
  expect([page.puts.length, posts().length]).toEqual([1, 3]);
});

const clip = { path: '/a.mp4', text: 'I do', start: 0, end: 4, ranges: [{ start: 0, end: 4 }] };
const plan: DocumentaryPlan = { types: ['Vows'], clips: [{ ...clip, id: 'a' }] };
/**
 * The file is named after the duration, so that an expected list shows which cuts were left.
 */
const cut = (dur: number, speed?: number) => ({ file: `/${dur}.mp4`, start: 0, dur, speed });

test('pictures stand between speeches only where music goes with them', async () => {
  const selection = { breaths: [{ afterClip: 0, shots: [] }], overlays: [] };
  const broll = {
    prepareBroll: async () => ({ types: [], clips: [], candidates: [], images: [] }),
    selectBroll: async () => selection,
  };
  const breathsOf = async (music: string) => {
    // One usable cut is needed: without candidates nothing is selected, and the breaths would be
    // empty with music too.
    const film = { snapshot: { ...plan, music }, filmCuts: [cut(2)] };
    return (await prepareDocumentaryGeneration(film, broll))?.selection?.breaths;
  };
  expect(await breathsOf('/bed.mp3')).toEqual(selection.breaths);
  expect(await breathsOf('')).toEqual([]);
});

test('pictures are chosen among the cuts that last long enough and show no speaker, and not where the board has them', async () => {
  const selection: BrollSelection = { breaths: [], overlays: [] };
  const prepared = { types: [], clips: [], candidates: [], images: [] };
  const broll = {
    prepareBroll: vi.fn(async () => prepared),
    selectBroll: vi.fn(async () => selection),
  };
  const filmCuts = [
    ...[cut(0.69), cut(0.7, 0), cut(2, 0.5)],
    ...[9, 900].map((start) => ({ ...cut(3), file: clip.path, start })),
  ];
  const film = { snapshot: plan, filmCuts };
  const made = await prepareDocumentaryGeneration(film, broll);
  expect(made?.candidates?.map(({ file, speed }) => [file, speed])).toEqual([
    ['/0.7.mp4', 1],
    ['/2.mp4', 0.5],
    // Long after the speech the same camera shows something else.
    [clip.path, 1],
  ]);
  expect(made?.candidates?.at(-1)?.start).toBe(900);
  expect(made?.selection).toEqual(selection);
  const editedDocumentary = documentaryEditFromDraft({ duration: 4, plan });
  const edited = await prepareDocumentaryGeneration({ ...film, editedDocumentary }, broll);
  expect(edited).toMatchObject({ manualSelection: selection, edit: { version: 1 } });
  // The board's own pictures end the preparation before any are selected, so the count stays at
  // that of the first film.
  expect(broll.selectBroll).toHaveBeenCalledOnce();

  broll.selectBroll.mockRejectedValue(new Error('down'));
  const without = { plan, soundUnavailable: true };
  await expect(prepareDocumentaryGeneration(film, broll)).resolves.toEqual(without);
  // One call from before and three tries; an error that is not retryable adds just one further
  // down.
  expect(broll.selectBroll).toHaveBeenCalledTimes(4);
  broll.selectBroll.mockRejectedValue(Object.assign(new Error(), { retryable: false }));
  await expect(prepareDocumentaryGeneration(film, broll)).resolves.toEqual(without);
  expect(broll.selectBroll).toHaveBeenCalledTimes(5);
});

test.each([
  ['many cuts', 6, ['/0.mp4', '/1.mp4', '/2.mp4', '/3.mp4', '/4.mp4']],
  // A pause between two speeches is filled all the same.
  ['few cuts', 3, ['/0.mp4', '/1.mp4', '/talk.mp4']],
])('of %s those come into question in which nobody else speaks', async (_case, count, shown) => {
  const quiet = Array.from({ length: count - 1 }, (_cut, place) => `/${place}.mp4`);
  // The cuts run from 10 to 12. Speech from 2 to 9 or from 12 on shares nothing with them, the
  // chat fills 2 seconds and the talk 1.
  const filmCuts = [...quiet, '/chat.mp4', '/talk.mp4'].map((file) => ({
    file,
    start: 10,
    dur: 2,
  }));
  const said = (path: string, start: number, end: number) => ({
    ...{ path, fingerprint: path },
    utterances: [{ start, end, text: 'Dear friends' }],
  });
  const heard = [
    ...[said('/0.mp4', 2, 9), said('/1.mp4', 12, 20)],
    ...[said('/chat.mp4', 5, 30), said('/talk.mp4', 11, 30)],
  ];
  // Two speeches with music leave one pause, which wants 3 shots. With only two silent cuts the
  // talk is third quietest and comes in, although the chat stands before it.
  const speeches = { ...plan, music: '/bed.mp3', clips: [...plan.clips, { ...clip, id: 'b' }] };
  const made = await prepareDocumentaryGeneration(
    { snapshot: speeches, filmCuts, heard },
    {
      prepareBroll: async () => ({ types: [], clips: [], candidates: [], images: [] }),
      selectBroll: async () => ({
        breaths: [],
        overlays: shown.map((_file, candidate) => ({ clip: 0, candidate, offset: 1, duration: 1 })),
      }),
    },
  );
  expect(made?.candidates?.map(({ file }) => file)).toEqual(shown);
  const over = made?.selection?.overlays.map(({ candidate }) => shown[candidate]);
  // The talk may fill a pause, but is taken out where it would lie over a speech.
  expect(over).toEqual(shown.filter((file) => file !== '/talk.mp4'));
});
