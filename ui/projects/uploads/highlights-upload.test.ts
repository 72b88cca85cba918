/*
 * Runs whole highlights uploads against a simulated page and checks what reaches the service, the
 * bridge and the user; a few tests call the progress and map helpers directly. `open` sets up a
 * fresh page before each test, and a test bends it by replacing bridge methods, through
 * `page.answers` or with `withLine`, which sits in front of `fetch`. `run` turns success and
 * failure alike into a value, and the assertions then read `page.bodies`, `page.calls` and
 * `page.puts`. Tests with fake timers return to real ones before they await the result.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopBridge } from '../../../common/bridge/table.ts';
import type { ProxyResult } from '../../../common/bridge/uploads.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { StoredSoundMap } from '../../../common/films/sound-map.ts';
import { type CloudPage, openCloudPage, silence } from '../../../tests/support/cloud-page.ts';
import { filmOf, smallContract } from '../../../tests/support/film.ts';
import { nameDuplicatesForCloud } from './highlights-maps.ts';
import { createHighlightsProgress, expectedProxyBytes } from './highlights-progress.ts';
import { type HighlightsUpload, uploadAndQueueVeloran } from './highlights-upload.ts';
import { describeUploadError } from './upload-errors.ts';
import type { UploadProgress } from './upload-progress.ts';

const clipsOf = (count: number): FootageFile[] =>
  Array.from({ length: count }, (_, index) => ({
    path: `/card/${index}.mp4`,
    name: `${index}.mp4`,
    duration: 5,
    tag: 'party',
  }));

const song = { path: '/songs/Vows.WAV', duration: 60 };

let page: CloudPage;
let maps: string[];

/** A page on which the first so many clips cannot be prepared. */
const open = (unreadable = 0, code: 'source_unreadable' | 'disk_full' = 'source_unreadable') => {
  maps = [];
  const methods: Partial<DesktopBridge> = {
    // `/card/12.mp4` reads as 12, so with `unreadable` at 3 the clips 0, 1 and 2 fail, at every
    // attempt.
    makeProxy: async (path): Promise<ProxyResult> =>
      Number.parseInt(path.replace('/card/', ''), 10) < unreadable
        ? { ok: false, error: 'Input/output error', code }
        : { ok: true, proxyPath: `${path}.proxy` },
    dupWriteMap: async (content) => {
      maps.push(content);
      return { ok: true, path: '/maps/duplicates.json', size: content.length };
    },
  };
  page = openCloudPage(methods);
};

beforeEach(() => open());
// Takes back what `withLine` put over `fetch`, so that an outage does not reach into the next
// test.
afterEach(() => vi.unstubAllGlobals());

/**
 * Turns a rejection into a value: a test can advance fake timers past the failure and await it
 * later without an unhandled rejection in between.
 */
const run = (film: HighlightsUpload) =>
  uploadAndQueueVeloran(film).then(
    (id) => ({ id, error: undefined }),
    (error) => ({ id: undefined, error }),
  );
const telemetry = () => page.bodies('/jobs/job_1/upload-heartbeat');

test('a film goes up whole: its maps, its clips and its song', async () => {
  const clips = clipsOf(3);
  const seen: UploadProgress[] = [];
  // The first clip is handed in twice, but clips are joined by path, so the job lists three.
  const { id } = await run({
    ...filmOf(clips, song),
    clips: [...clips, { ...(clips[0] as FootageFile), tag: 'party' }].map((clip) =>
      clip.tag ? { ...clip, moments: [0, 10] } : clip,
    ),
    sourceMediaByPath: { '/card/1.mp4': { source_fps: 50, in_camera_slow: true } },
    song: { ...song, trimStart: 1, trimEnd: 59.8 },
    onProgress: (progress) => seen.push(progress),
  });
  expect(id).toBe('job_1');
  const [{ files, settings }] = page.bodies('/jobs');
  expect(files).toEqual([
    { filename: 'duplicate_groups.json', size: maps[0]?.length, content_type: 'application/json' },
    ...clips.map(({ name }) => ({ filename: name, size: 1000, content_type: 'video/mp4' })),
    { filename: 'Vows.WAV', size: 1000, content_type: 'audio/wav' },
  ]);
  expect(Object.keys(settings)).toEqual([
    ...['mode', 'editorialPlanVersion', 'supportsExtendedHolds', 'sourceMedia', 'firstScan'],
    ...['clientProjectId', 'songFilename', 'songTrimStart', 'songTrimEnd'],
    ...['approvedSongContract', 'veloranSections', 'sourceTags', 'momentPicks'],
  ]);
  // The trim end of 59.8 lies within a quarter second of the song's 60 and is therefore stored as
  // 0.
  expect(settings).toMatchObject({
    sourceMedia: {
      '0.mp4': { source_fps: 0, in_camera_slow: false },
      '1.mp4': { source_fps: 50, in_camera_slow: true },
    },
    songTrimStart: 1,
    songTrimEnd: 0,
    sourceTags: { '2.mp4': 'party' },
    // The middles of its marked moments.
    momentPicks: { '2.mp4': [5, 15] },
  });
  expect(page.puts.sort()).toEqual([
    ...clips.map(({ path }) => `${path}.proxy`),
    '/maps/duplicates.json',
    '/songs/Vows.WAV',
  ]);
  expect(page.calls.at(-1)).toMatchObject({ path: '/jobs/job_1/submit', body: null });
  expect(telemetry().map(({ phase }) => phase)).toEqual(['starting', 'submitting']);
  expect(telemetry()[1]).toMatchObject({ proxy_done: 3, upload_done: 5, upload_total: 5 });
  expect(seen.at(-1)).toMatchObject({ phase: 'uploaded', pct: 100, fileIndex: 5 });
  // While the phase is `upload` the percentage may only grow and stops at 99; 100 comes with
  // `uploaded`.
  const uploads = seen.filter(({ phase }) => phase === 'upload').map(({ pct }) => pct);
  expect(uploads).toEqual([...uploads].sort((a, b) => a - b));
  expect(Math.max(...uploads)).toBe(99);
});

test('what is done of a long clip counts before any of it is sent', () => {
  const expected = new Map([
    ['short', expectedProxyBytes(10)],
    ['long', expectedProxyBytes(600)],
  ]);
  const progress = createHighlightsProgress(expected, 2);
  const shown = [0.25, 0.5, 1].map((share) => {
    progress.prepared('long', share);
    return Math.round(progress.record().pct);
  });
  // Expected are 1,650,000 and 99,000,000 bytes, 100,650,000 together. Preparation counts half, so
  // a quarter of the long clip gives 12,375,000 of them, or 12 percent, and the whole clip 49.
  expect(shown).toEqual([12, 25, 49]);
});

// Three of sixty is exactly 5 percent and three of fifty-nine slightly more, so the two halves
// mark both sides of the limit.
test('three unreadable clips of sixty are left out, of fifty-nine they are not', async () => {
  open(3);
  expect((await run(filmOf(clipsOf(60), song))).id).toBe('job_1');
  const [{ skippedSources }] = page.bodies('/jobs/job_1/submit');
  expect(skippedSources.sort()).toEqual(['0.mp4', '1.mp4', '2.mp4']);

  open(3);
  const { error } = await run(filmOf(clipsOf(59), song));
  expect(describeUploadError(error)).toMatch(
    /^Could not prepare [012]\.mp4\. Check the file and try again\.$/,
  );
  expect(page.bodies('/jobs/job_1/submit')).toEqual([]);
  expect(telemetry().at(-1)).toMatchObject({ phase: 'failed', last_event: 'upload_failed' });
  expect(page.calls.at(-1)?.path).toBe('/jobs/job_1/cancel');
});

// One clip of sixty would be within the limit if it were unreadable; the error code alone makes
// the difference.
test('a full disk is no fault of a clip, which is not left out for it', async () => {
  open(1, 'disk_full');
  const { error } = await run(filmOf(clipsOf(60), song));
  expect(describeUploadError(error)).toBe(
    'There is not enough free disk space to prepare the footage.',
  );
});

test('a film that cannot do without a clip sends no more once that is known', async () => {
  open(1);
  const { makeProxy } = page.bridge;
  let isKnown = () => {};
  const known = new Promise<void>((resolve) => {
    isKnown = resolve;
  });
  let attempts = 0;
  page.bridge.makeProxy = async (path) => {
    // The timer lets the third failure come through before the waiting puts are released.
    if (path === '/card/0.mp4' && ++attempts === 3) setTimeout(isKnown);
    return makeProxy(path);
  };
  // Each put is held until clip 0 has failed for the third time. Four have begun by the end; if
  // the upload went on after the failure, there would be more.
  page.bridge.uploadToPresignedUrl = async ({ filePath }) => {
    page.puts.push(filePath);
    await known;
    return { ok: true };
  };
  const { error } = await run(filmOf(clipsOf(9), song));
  expect(error).toMatchObject({ code: 'source_unreadable', sourceFilename: '0.mp4' });
  expect(page.puts).toHaveLength(4);
  expect(page.calls.at(-1)?.path).toBe('/jobs/job_1/cancel');
});

test('two films of one wedding that go up at once each bring their own sound map', async () => {
  // Keyed by signature, as files on a disk are by name: if both films wrote under one signature,
  // the second map would replace the first.
  const written = new Map<string, string>();
  page.bridge.audioScanWriteMap = async (signature, content) => {
    written.set(signature, content);
    return { ok: true, path: signature, size: content.length };
  };
  const sent: string[] = [];
  page.bridge.uploadToPresignedUrl = async ({ filePath }) => {
    // Looked up at the moment of sending. Clips, songs and other files are not in `written` and
    // give an empty string, which is filtered out below.
    sent.push(written.get(filePath) ?? '');
    return { ok: true };
  };
  const clips = clipsOf(3).map((clip, card) => ({
    ...clip,
    path: `/card/${card}/C0001.MP4`,
    name: 'C0001.MP4',
    duration: 5 + card,
  }));
  const files = clips.map(({ path, name }) => ({ path, name, fingerprint: name }));
  const audioMap: StoredSoundMap = {
    schema: 'tovix_audio_map_v1',
    signature: 'wedding',
    files,
    sourceFiles: files,
    _mapPath: '/card/map.json',
  };
  // The films hold the same three clips in opposite order, so the clip of card 0 is file 1 in one
  // job and file 3 in the other.
  const films = [clips, clips.toReversed()].map((own, index) => ({
    ...filmOf(own, song),
    audioMap,
    clientProjectId: `proj_${index}`,
  }));
  const ended = await Promise.all(films.map(run));
  expect(ended.map(({ error }) => error)).toEqual([undefined, undefined]);
  // Paths of this computer must not go up: neither those of the files nor `sourceFiles` and
  // `_mapPath`.
  expect(sent.join()).not.toContain('/card/');
  const namesSent = sent.filter(Boolean).map((map) => {
    const { files } = JSON.parse(map) as { files: { file: string }[] };
    return files.map(({ file }) => file.slice(0, 11)).join(' ');
  });
  expect(namesSent.sort()).toEqual([
    'tovix-f0001 tovix-f0002 tovix-f0003',
    'tovix-f0003 tovix-f0002 tovix-f0001',
  ]);
});

/** The line may take a call, or leave it (null) to the page's usual service. */
const withLine = (take: (path: string, options: RequestInit) => Promise<Response> | null) => {
  // Taken before the stub is in place, so a call that is left alone reaches the page's service and
  // not this stub again.
  const usual = fetch;
  vi.stubGlobal(
    'fetch',
    (url: string, options: RequestInit) =>
      take(new URL(url).pathname, options) ?? usual(url, options),
  );
};

test.each([
  ['outlives minutes without a line, also when only its submission is left', 4, undefined],
  ['ends when the line stays away', 400, 'Network dropped during upload. Please try again.'],
])('a film %s', async (_case, minutes, sentence) => {
  vi.useFakeTimers();
  // Each step has an outage of its own, counted from its first request, so the submission meets
  // one even after the slots have got through.
  const goneAt = new Map<string, number>();
  withLine((path, options) => {
    const step = /upload-slot|submit/.exec(path)?.[0];
    if (!step) return null;
    const since = goneAt.get(step) ?? Date.now();
    goneAt.set(step, since);
    if (Date.now() - since > minutes * 60_000) return null;
    return step === 'submit' ? silence(options) : Promise.reject(new TypeError('Failed to fetch'));
  });
  const ended = run(filmOf(clipsOf(40), song));
  // Ten minutes leave room for two outages of four, whereas one of 400 outlasts them.
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  vi.useRealTimers();
  const { error } = await ended;
  expect(error && describeUploadError(error)).toBe(sentence);
  expect(page.bodies('/jobs/job_1/submit')).toHaveLength(sentence ? 0 : 1);
});

test.each([
  ['is made when the service is back in a moment', 1, 1, undefined],
  ['tells soon that there is no line', 3600, 0, 'Network dropped during upload. Please try again.'],
])('a film whose job is just being created %s', async (_case, seconds, jobs, sentence) => {
  vi.useFakeTimers();
  const backAt = Date.now() + seconds * 1000;
  withLine((path) =>
    path === '/jobs' && Date.now() < backAt ? Promise.reject(new TypeError('offline')) : null,
  );
  const ended = run(filmOf(clipsOf(3), song));
  // An hour without a line has to be reported within this minute; a second is bridged by another
  // attempt.
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  expect((await ended).error?.message).toBe(sentence);
  expect(page.bodies('/jobs')).toHaveLength(jobs);
});

test('a film whose job nobody creates is not waited for, nor taken for a cancelled one', async () => {
  vi.useFakeTimers();
  withLine((path, options) => (path === '/jobs' ? silence(options) : null));
  const ended = run(filmOf(clipsOf(3), song));
  await vi.advanceTimersByTimeAsync(130_000);
  vi.useRealTimers();
  const { error } = await ended;
  // The name matters as well: a cancelled upload ends in an `AbortError`, which this must not be.
  expect([error.name, error.message]).toEqual([
    'Error',
    'Network dropped during upload. Please try again.',
  ]);
});

test('signs of life and a cancelling that nobody answers do not hold up what the user hears', async () => {
  vi.useFakeTimers();
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Heartbeats and the cancelling get no answer; the error from the failed preparation still has
  // to arrive within the 90 seconds.
  withLine((path, options) => (/heartbeat|cancel$/.test(path) ? silence(options) : null));
  page.bridge.makeProxy = async () => ({ ok: false, error: 'codec', code: 'proxy_failed' });
  const ended = run(filmOf(clipsOf(3), song));
  await vi.advanceTimersByTimeAsync(90_000);
  vi.useRealTimers();
  expect((await ended).error).toMatchObject({ code: 'proxy_failed' });
  warned.mockRestore();
});

test('an empty copy is a fault of ours and never skipped', async () => {
  // Only the copy of clip 7 is empty. One clip of sixty would be left out if it were unreadable,
  // so the failure shows that an empty copy is treated differently.
  page.bridge.getFileStats = async (path) => ({
    exists: true,
    size: path === '/card/7.mp4.proxy' ? 0 : 9,
  });
  const { error } = await run(filmOf(clipsOf(60), song));
  expect(error.message).toBe('Prepared file is empty: 7.mp4');
});

test('who cancels is told so, and the job is left to him', async () => {
  const cancel = new AbortController();
  page.bridge.makeProxy = async (path) => {
    cancel.abort();
    return { ok: true, proxyPath: path };
  };
  const { error } = await run({ ...filmOf(clipsOf(9), song), signal: cancel.signal });
  expect(error).toMatchObject({ name: 'AbortError', message: 'Upload cancelled' });
  expect(telemetry().at(-1)).toMatchObject({ phase: 'aborted', last_event: 'upload_aborted' });
  // The heartbeat above shows that the job exists; it is nevertheless neither cancelled nor
  // submitted from here.
  expect(page.calls.filter(({ path }) => /cancel|submit/.test(path))).toEqual([]);
});

/**
 * Has an analysis, as an empty object counts, but no beats: the state in which `usableContract`
 * asks for a refresh.
 */
const stale = { ...smallContract(), music_analysis: {} };
for (const slot of stale.slots) delete slot.beats;

// Each case spoils a film that would otherwise go through. The cap is checked after the scan gate,
// so its case brings a whole film of 501 clips rather than the clips alone.
test.each<[string, Partial<HighlightsUpload>]>([
  ['Song is missing', { song: null }],
  [
    'Choose up to 3 sections for this chapter.',
    {
      fullMovieChapter: { id: 'intro', name: 'Intro', parentProjectId: 'p' },
      sections: ['a', 'b', 'c', 'd'].map((id) => ({ id })),
    },
  ],
  [
    'The exact story map is not ready. Return to Sections and continue once more.',
    { approvedSongContract: null },
  ],
  [
    'The story map needs a refresh. Return to Sections and continue once more.',
    { approvedSongContract: stale },
  ],
  ['Footage check incomplete. Try again.', { initialScan: null }],
  ['Source cap exceeded: 501 files > 500', filmOf(clipsOf(501), song)],
])('no job is made: %s', async (message, change) => {
  const { error } = await run({ ...filmOf(clipsOf(3), song), ...change });
  expect(error.message).toBe(message);
  expect(page.bodies('/jobs')).toEqual([]);
});

test('a stale story map is rebuilt once', async () => {
  page.answers = ({ path }) => (path === '/veloran/recontract' ? smallContract() : undefined);
  const film = { ...filmOf(clipsOf(3), song), approvedSongContract: stale };
  expect((await run(film)).id).toBe('job_1');
  expect(page.bodies('/veloran/recontract')).toHaveLength(1);
});

test('a map that cannot be written stops only what was checked for quality', async () => {
  // The rejection is caught in `writeDuplicateMap`, which then throws only because the map carries
  // a quality review; without one the film would go up with no duplicate map.
  page.bridge.dupWriteMap = () => Promise.reject(new Error('disk full'));
  const { error } = await run(filmOf(clipsOf(3), song));
  expect(error.message).toBe('Footage check could not be prepared. Try again.');
  expect(page.bodies('/jobs')).toEqual([]);
});

test('a name that two cards share points to neither of them', () => {
  const sources = [
    { path: '/a/C1.MP4', name: 'C1.MP4', cloudName: 'one' },
    { path: '/b/C1.MP4', name: 'C1.MP4', cloudName: 'two' },
    { path: '/b/C2.MP4', name: 'C2.MP4', cloudName: 'three' },
  ];
  const map = nameDuplicatesForCloud(
    {
      schema: 'tovix_duplicate_groups_v1',
      file_groups: [['C1.MP4', 'C2.MP4']],
      moment_groups: [[{ file: '/b/C1.MP4', start: 10 }, { file: 'C2.MP4' }]],
    },
    sources,
  );
  // `C1.MP4` fits two sources and stays as it is; the path `/b/C1.MP4` fits one and becomes `two`.
  expect(map.file_groups).toEqual([['C1.MP4', 'three']]);
  expect(map.moment_groups).toEqual([[{ file: 'two', start: 10 }, { file: 'three' }]]);
});

test('the time left follows the speed and does not jump', () => {
  const clock = { now: 0 };
  const total = expectedProxyBytes(10);
  const progress = createHighlightsProgress(new Map([['a', total]]), 1, () => clock.now);
  progress.sent('a', { sent: 1000, total });
  expect(progress.record().etaSec).toBeNull();
  clock.now = 1000;
  progress.sent('a', { sent: 100_000, total });
  // 1,650,000 bytes less 100,000 at 100,000 a second are 15.5 seconds, rounded to 16.
  expect(progress.record()).toMatchObject({ bytesPerSecond: 100_000, etaSec: 16 });
  clock.now = 2000;
  progress.sent('a', { sent: 300_000, total });
  // The new sample of 200,000 a second counts 18 percent: 100,000 + 0.18 × 100,000 = 118,000.
  expect(progress.record().bytesPerSecond).toBeCloseTo(118_000);
  // An attempt that starts again from nothing takes nothing back.
  progress.sent('a', { sent: 0, total });
  expect(progress.record().uploadedBytes).toBe(300_000);
});
