/*
 * Takes a film's recorders through idle, preparing, done, failed and away on a fake clock, with
 * the desktop's calls replaced by mocks. Recorders are given first, begin only on start, and are
 * judged by their state once the clock has moved. Films with the same recorders share what came of
 * them, so the tests use different recorder paths to stay independent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SoundMap } from '../../../common/films/sound-map.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';

import { createDocumentaryAvailability } from '../requests/availability.ts';
import { createDocumentaryRecorders } from './recorders.ts';
import { mergeRecorderTranscripts } from './transcripts.ts';

const CAMERA = { path: '/cam.mp4', name: 'cam.mp4' };
/**
 * The sound prepared for the camera: it has a path of its own but the camera's name. Its path is
 * what ties a prepared origin to the file in the map.
 */
const BED = { path: '/bed.wav', name: 'cam.mp4', fingerprint: 'f' };
const MAP: SoundMap = { schema: 'tovix_audio_map_v1', signature: 's', files: [BED] };

const prepare = vi.fn();
const findMap = vi.fn();
const readSound = vi.fn();

// The resets also clear the call counts, so the counts expected below belong to one test alone. By
// default no map is found and the sound has to be read; whatever JSON is then asked for, the
// answer is the map of the bed.
beforeEach(() => {
  vi.useFakeTimers();
  prepare.mockReset();
  findMap.mockReset().mockResolvedValue(null);
  readSound.mockReset();
  readSound.mockResolvedValue({ ok: true, signature: 's', mapPath: '/map.json', reels: [] });
  openCloudPage({
    documentaryRecordersPrepare: prepare,
    audioScanReadMap: findMap,
    audioScanPrepare: readSound,
    readJsonFile: async () => MAP,
  });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const open = (...paths: string[]) => {
  const recorders = createDocumentaryRecorders();
  const give = (paths: string[], files = [CAMERA]) =>
    recorders.give({ enabled: true, files, recorders: paths });
  give(paths);
  // The recorders' own give is replaced by one that takes paths and files, with the single camera
  // as the default.
  return { ...recorders, give };
};
/**
 * The asynchronous form lets promises settle between timers, so that several tries in a row fit
 * into these 600 milliseconds.
 */
const settle = () => vi.advanceTimersByTimeAsync(600);

test('what a recorder heard takes the place of what its camera heard', async () => {
  const matches = [{ start: 0, end: 9, offset: 3, recorder: '/rec.wav' }];
  const origin = {
    path: BED.path,
    originalPath: CAMERA.path,
    name: 'cam.mp4',
    duration: 9,
    matches,
  };
  prepare.mockResolvedValue({ prepared: [origin], report: [] });
  const recorders = open('/rec.wav');
  await settle();
  // Time alone begins nothing; only start does.
  expect(recorders.state.getState().status).toBe('idle');
  recorders.start();
  expect(recorders.state.getState().status).toBe('preparing');
  await settle();
  const { status, result } = recorders.state.getState();
  expect(status).toBe('done');
  const heard = { ...MAP, files: [{ ...CAMERA, fingerprint: 'c' }] };
  expect(mergeRecorderTranscripts(heard, result)?.files).toEqual([
    expect.objectContaining({
      ...{ path: CAMERA.path, audioPath: BED.path },
      recorderSync: { originalPath: CAMERA.path, matches },
    }),
  ]);
  // A recorder file without speech does not displace a camera that heard some: the camera's file
  // comes back unchanged, without the bed's path.
  const silent = { files: result?.files.map((file) => ({ ...file, utterances: [] })) ?? [] };
  const spoken = { ...CAMERA, fingerprint: 'c', utterances: [{ start: 1, end: 2, text: 'I do' }] };
  const ofCamera = mergeRecorderTranscripts({ ...MAP, files: [spoken] }, silent);
  expect(ofCamera?.files).toEqual([spoken]);
  recorders.give([]);
  expect(recorders.state.getState()).toMatchObject({ status: 'idle', result: null });
});

test('films of the same recorders share a failure until one tries again', async () => {
  prepare.mockRejectedValue(new Error('unreadable'));
  const films = [open('/shared.wav'), open('/shared.wav')];
  for (const recorders of films) recorders.start();
  await settle();
  expect(films.map(({ state }) => state.getState().status)).toEqual(['failed', 'failed']);
  // Three tries for both films together; if each film tried for itself there would be six.
  expect(prepare).toHaveBeenCalledTimes(3);
  prepare.mockResolvedValue({ prepared: [], report: [] });
  films[0]?.retry();
  await settle();
  // The retry brings only the film that asked for it to an end; the other keeps showing its
  // failure.
  expect(films.map(({ state }) => state.getState().status)).toEqual(['done', 'failed']);
});

test('a recorder that was away is heard once it is there; others need it no more', async () => {
  const files = new Set<string>();
  // Replaces the desktop set up before each test. One set of files decides both what is reported
  // as away and what is later found to exist.
  openCloudPage({
    documentaryRecordersPrepare: async ({ recorders }) => ({
      prepared: [],
      report: recorders.flatMap((path) => (files.has(path) ? [] : { path, status: 'away' })),
    }),
    resolveMediaPaths: async (paths) => paths.map((path) => ({ path, exists: files.has(path) })),
  });
  // The listeners do nothing, so no window event can announce the file. It has to be noticed as
  // time passes.
  Object.assign(window, { addEventListener: () => {}, removeEventListener: () => {} });
  const recorders = open('/card.wav');
  recorders.start();
  await settle();
  expect(recorders.state.getState()).toMatchObject({ status: 'away', away: ['/card.wav'] });
  files.add('/card.wav');
  await vi.advanceTimersByTimeAsync(4000);
  expect(recorders.state.getState()).toMatchObject({ status: 'done', away: [] });
  recorders.close();
});

test('after an outage that is over when the last try fails, recorders are heard by themselves', async () => {
  const answered = fetch;
  const began = Date.now();
  // Requests fail from second 10 to second 50, counted from the start of the test.
  vi.stubGlobal('fetch', async (url: string, options: RequestInit) => {
    const passed = Date.now() - began;
    if (passed > 10_000 && passed < 50_000) throw new TypeError('Failed to fetch');
    return answered(url, options);
  });
  // Each try lasts 20 seconds and fails if it ends before second 65. Three tries end near 20, 40
  // and 60, so the last one fails when the outage is already over.
  prepare.mockImplementation(async () => {
    await new Promise((fail) => setTimeout(fail, 20_000));
    if (Date.now() - began < 65_000) throw new Error('The line is lost');
    return { prepared: [], report: [] };
  });
  const stop = createDocumentaryAvailability().follow();
  const recorders = open('/night.wav');
  recorders.start();
  await vi.advanceTimersByTimeAsync(62_000);
  // Still preparing at second 62, though the third try has failed: the outage fell within the
  // tries, so a further one is under way. It ends soon after second 80, past the 65, and succeeds
  // before the check at 82.
  expect(recorders.state.getState().status).toBe('preparing');
  await vi.advanceTimersByTimeAsync(20_000);
  expect(recorders.state.getState().status).toBe('done');
  stop();
});

test('clips that go keep the recorder for the others, clips that come are placed by themselves', async () => {
  const [a, b, c] = ['/a.mp4', '/b.mp4', '/c.mp4'].map((path) => ({ path, name: path }));
  // Every file it is asked about gets the same bed, so the origins in the result tell which clips
  // are counted as heard.
  prepare.mockImplementation(async ({ files }: { files: (typeof CAMERA)[] }) => ({
    prepared: files.map(({ path }) => ({ ...BED, originalPath: path, duration: 9, matches: [] })),
    report: [],
  }));
  const recorders = open();
  const give = (...files: (typeof CAMERA | undefined)[]) =>
    recorders.give(['/day.wav'], files as (typeof CAMERA)[]);
  const heard = () => {
    const { status, result } = recorders.state.getState();
    return [status, result?._origins?.map(({ originalPath }) => originalPath)];
  };
  give(a, b);
  recorders.start();
  await settle();
  // Leaving out a clip narrows the result at once, and giving it back restores it, both without
  // the clock moving. What was heard of '/a.mp4' must therefore be kept while it is gone.
  give(b);
  expect(heard()).toEqual(['done', ['/b.mp4']]);
  give(a, b);
  expect(heard()).toEqual(['done', ['/a.mp4', '/b.mp4']]);
  give(a, b, c);
  // A clip not heard before takes the result away until it has been placed. That is the second and
  // last call to prepare; the two changes before it made none.
  expect(heard()).toEqual(['preparing', undefined]);
  await settle();
  expect(heard()).toEqual(['done', ['/a.mp4', '/b.mp4', '/c.mp4']]);
  expect(prepare).toHaveBeenCalledTimes(2);
});

test('a film that opens with fewer clips than were heard is not listened to again', async () => {
  const origin = { ...BED, originalPath: CAMERA.path, duration: 9, matches: [] };
  prepare.mockResolvedValue({ prepared: [origin], report: [] });
  // A map is found this time, so its file serves as the result and the sound must not be read
  // anew.
  findMap.mockResolvedValue({ ...MAP, _mapPath: '/more.json' });
  const recorders = open('/evening.wav');
  recorders.start();
  await settle();
  expect(recorders.state.getState().result?.files).toHaveLength(1);
  expect(readSound).not.toHaveBeenCalled();
});
