/*
 * Checks how an analysis is tidied, polled, given up and shared, against a cloud page whose
 * answers each test sets. Fake timers let minutes of polling pass at once, so a run is started
 * first, then the clock is advanced, and only then is the result awaited. `analyse` does this for
 * the tests about polling and also returns the waits between the questions.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openCloudPage, silence } from '../../../tests/support/cloud-page.ts';
import { analyzeSongCloud, runSongAnalysisCloud } from './song-analysis.ts';
import { normalizeSongAnalysis } from './song-analysis-record.ts';
import { contractFromAnalysis, recontractVeloran } from './song-contracts.ts';

// Done here and not in the tests, so that one that fails midway leaves no false clock or stub to
// the next.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('beats that were hardly heard are counted out from the bars', () => {
  // Four beats are too few, and the downbeats come unsorted and in three forms. They lie 2 seconds
  // apart, so beats fall every 0.5 seconds from 0 to 6: thirteen of them.
  const heard = { bpm: 120, beats: [1, 1.5, 2, 2.5], downbeats: [5, { time: 1 }, { start: 3 }] };
  const analysis = normalizeSongAnalysis(heard, 6);
  expect(analysis?.beats).toEqual(Array.from({ length: 13 }, (_, beat) => beat / 2));
  expect(analysis?.downbeats).toEqual([1, 3, 5]);
  // Seven beats are one short, and a single downbeat gives no distance to count with.
  expect(normalizeSongAnalysis({ beats: [1, 2, 3, 4, 5, 6, 7], downbeats: [1] }, 60)).toBeNull();
});

// Without null and 'x' eight beats remain, just enough. The second region has no length and is
// dropped, and with one region left the song no longer counts as several.
test('a job carries only what can be true of a song', () => {
  const analysis = normalizeSongAnalysis(
    {
      // biome-ignore lint/suspicious/noExplicitAny: what a broken answer may hold
      beats: [3, { time: 1 }, 2, 4, 5, 6, 7, 8, null, 'x'] as any,
      segments: [{ start: 0, end: 4, label: 'v'.repeat(100) }],
      music_regions: [
        { start: 0, end: 9 },
        { start: 9, end: 9 },
      ],
      multi_song: true,
    },
    9,
  );
  expect(analysis).toEqual({
    bpm: 0,
    beats: [1, 2, 3, 4, 5, 6, 7, 8],
    downbeats: [],
    segments: [{ start: 0, end: 4, label: 'v'.repeat(80) }],
    multi_song: false,
    music_regions: [{ source: 0, start: 0, end: 9, bpm: 0 }],
  });
});

/** Answers the polls of one analysis in order, and tells when each was asked. */
const analyse = async (polls: (number | object)[], signal?: AbortSignal) => {
  vi.useFakeTimers();
  const page = openCloudPage();
  const asked: number[] = [];
  page.answers = ({ method, path }) => {
    if (path === '/veloran/song-analysis') return { analysisId: 'a/1', upload: { url: 'put:' } };
    if (method !== 'GET') return undefined;
    asked.push(Date.now());
    // When the list has run out, the analysis stays pending.
    const poll = polls.shift() ?? { status: 'pending' };
    return typeof poll === 'number' ? new Response('{}', { status: poll }) : poll;
  };
  // The catch is attached at once: a rejection while the clock advances would otherwise go
  // unhandled.
  const run = runSongAnalysisCloud('/songs/Intro.OGG', { signal }).catch((error) => error);
  // Longer than the limit of 600 seconds, so that the run has ended by then.
  await vi.advanceTimersByTimeAsync(700_000);
  const waits = asked.slice(1).map((at, index) => at - (asked[index] as number));
  return { result: await run, waits, page };
};

test('an analysis is asked for until it is done, and less often while the service is away', async () => {
  const done = { status: 'done', result: { bpm: 120 } };
  const { result, waits, page } = await analyse([500, 502, 503, { status: 'pending' }, done]);
  expect(result).toEqual({ bpm: 120 });
  // Three failures in a row wait 1, 2 and 3 times 2.5 seconds; the pending answer sets the count
  // back.
  expect(waits).toEqual([2500, 5000, 7500, 2500]);
  expect(page.calls[0]?.body).toEqual({
    filename: 'Intro.OGG',
    size: 1000,
    contentType: 'audio/mpeg',
  });
  expect(page.calls.at(-1)?.path).toBe('/veloran/song-analysis/a%2F1');
});

// The last column counts the questions: an unknown or failed analysis ends at the first, repeated
// failures at the tenth, and 600 seconds at 2.5 each make 240.
test.each([
  ['it is unknown', [404], 'Not Found', 1],
  ['it failed', [{ status: 'error' }], 'Song analysis failed', 1],
  ['the service stays away', Array(20).fill(500), 'request failed', 10],
  ['it takes too long', [], 'Song analysis timed out', 240],
])('an analysis ends when %s', async (_case, polls, message, count) => {
  const { result, waits } = await analyse(polls);
  expect(result).toBeInstanceOf(Error);
  if (message !== 'Not Found') expect(result.message).toBe(message);
  expect(waits.length + 1).toBe(count);
});

test.each([
  ['an analysis', () => runSongAnalysisCloud('/song.mp3')],
  ['a cut map', () => contractFromAnalysis({} as never)],
  ['another cut map', () => recontractVeloran({ contract: {} } as never)],
])('who waits for %s hears of it when the service never answers', async (_what, ask) => {
  vi.useFakeTimers();
  openCloudPage({ detectSongEnding: async () => null as never });
  vi.stubGlobal('fetch', (_url: string, options: RequestInit) => silence(options));
  const asked = ask().catch(() => 'given up');
  // Beyond the 120 seconds of silence that a cut map is allowed.
  await vi.advanceTimersByTimeAsync(130_000);
  vi.useRealTimers();
  // A promise that has settled wins by standing first; one still open loses to the plain string.
  expect(await Promise.race([asked, 'waits'])).toBe('given up');
});

test('an analysis is asked for again when a line fell silent over the question', async () => {
  vi.useFakeTimers();
  const page = openCloudPage();
  page.answers = ({ method, path }) => {
    if (path === '/veloran/song-analysis') return { analysisId: 'a', upload: { url: 'put:' } };
    return method === 'GET' ? { status: 'done', result: { bpm: 120 } } : undefined;
  };
  const usual = fetch;
  let questions = 0;
  vi.stubGlobal('fetch', (url: string, options: RequestInit) => {
    // Only the first GET falls silent. Other methods are let through without being counted.
    return options.method !== 'GET' || ++questions > 1 ? usual(url, options) : silence(options);
  });
  const run = runSongAnalysisCloud('/song.mp3').catch((error) => error);
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  expect(await run).toEqual({ bpm: 120 });
});

test('a song that is needed again while its cancelled analysis ends gets one of its own', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('tovixProjectStorage', { readItem: async () => null, writeItem: async () => {} });
  const page = openCloudPage();
  let tellEnd = (_state: object) => {};
  // Holds back the answer to the first poll, so that the cancelled run is still open when the
  // second caller arrives.
  let state: object | Promise<object> = new Promise<object>((tell) => {
    tellEnd = tell;
  });
  page.answers = ({ method, path }) => {
    if (path === '/veloran/song-analysis') return { analysisId: 'a', upload: { url: 'put:' } };
    return method === 'GET' ? state : undefined;
  };
  const cancel = new AbortController();
  const first = analyzeSongCloud('/song.mp3', { signal: cancel.signal }).catch((error) => error);
  await vi.advanceTimersByTimeAsync(1_000);
  cancel.abort();
  const second = analyzeSongCloud('/song.mp3').catch((error) => error);
  await vi.advanceTimersByTimeAsync(100);
  // Set before the first poll is answered, so that the second caller's own run finds a finished
  // analysis.
  state = { status: 'done', result: { bpm: 120 } };
  tellEnd({ status: 'error', error: 'This song analysis was cancelled.' });
  await vi.advanceTimersByTimeAsync(10_000);
  // The first caller hears of a cancellation although the service reported an error.
  expect(await first).toMatchObject({ cancelled: true });
  expect(await second).toEqual({ bpm: 120 });
});
