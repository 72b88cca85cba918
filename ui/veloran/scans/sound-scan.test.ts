/*
 * Tests the sound scan from the prepared reels to the speech in the film's `audioScan`. Most tests
 * first call `openComputer`, which fakes the desktop, the service and the clock, and then
 * `openFilm`, which follows a film of two files. They let time pass by hand and compare status,
 * speech, uploads and calls. Replacing answers midway plays outages and late results. The last
 * test works on real clips in a signed-in page, without the fake clock.
 */
import { spawnSync } from 'node:child_process';
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { SoundReelSet } from '../../../common/bridge/scans.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { StoredSoundMap } from '../../../common/films/sound-map.ts';
import { openCloudPage, type ServiceCall } from '../../../tests/support/cloud-page.ts';
import { makeMedia, video } from '../../../tests/support/media.ts';
import { openSignedInPage } from '../../../tests/support/signed-in-page.ts';
import { scanWeddingSound } from '../../documentary/requests/wedding-sound.ts';
import { restoreFilm } from '../../film/record.ts';
import type { Footage, FootageState } from '../footage/footage.ts';
import { createSoundScan } from './sound-scan.ts';

// Without this the fake clock of one test would still hold in the next, and the test with real
// clips needs real time.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * A film's signature in these tests is built from these paths, so taking out the first file leaves
 * '/b.mp4'.
 */
const FILES = [
  { path: '/a.mp4', name: 'a.mp4' },
  { path: '/b.mp4', name: 'b.mp4' },
];

/** Each file lies on a reel of its own. */
const PREPARED: SoundReelSet = {
  ok: true,
  signature: 'set',
  mapPath: '/maps/set.audio-map.json',
  reels: FILES.map((file, index) => ({
    index,
    reelPath: `/reel-${index}.mp3`,
    size: 10 + index,
    manifest: [
      {
        ...{ ...file, tag: 'untagged', fingerprint: file.name },
        ...{ reelStart: 0, sourceStart: 0, duration: 60, sourceDuration: 60 },
      },
    ],
  })),
};

/** A computer whose service answers each reel's scan as told, once after the other. */
const openComputer = (answers: Record<string, unknown[]>) => {
  vi.useFakeTimers();
  const kept = new Map<string, string>();
  // Stays null until the map of the whole set is written; from then on a film that looks for an
  // earlier map finds it.
  let finished: StoredSoundMap | null = null;
  const page = openCloudPage({
    audioScanPrepare: async () => PREPARED,
    audioScanReadMap: async () => finished,
    audioScanWriteMap: async (name, content) => {
      const path = `/maps/${name}.audio-map.json`;
      kept.set(path, content);
      // 'set' is the signature of the prepared reels. Maps under other names can be read by path
      // but do not count as an earlier result.
      if (name === 'set') finished = { ...JSON.parse(content), _mapPath: path };
      return { ok: true, path, size: content.length };
    },
    // A path that was never written reads as null.
    readJsonFile: async (path) => JSON.parse(kept.get(path) ?? 'null'),
  });
  page.answers = ({ path, body }: ServiceCall) => {
    // The size tells the reels apart: they have 10 and 11 bytes, so an upload of 11 gets the id
    // `reel_1`.
    if (path.endsWith('/upload')) return { scanId: `reel_${body.size - 10}`, uploadUrl: 'put:' };
    const scan = /result\/(.+)/.exec(path)?.[1];
    if (!scan) return undefined;
    const left = answers[scan] ?? [];
    // Answers are used up from the front and the last one stays: `[pending, 403]` gives pending
    // once and 403 from then on. The list is read at each call, so a test can replace it during a
    // scan.
    const answer = left.length > 1 ? left.shift() : left[0];
    // A number stands for a reply with that HTTP status.
    return typeof answer === 'number' ? new Response('{}', { status: answer }) : answer;
  };
  return page;
};

/**
 * The footage is online and confirmed, so work may start by itself. Following begins at once,
 * before a test asks for a scan; `close` ends it.
 */
const openFilm = (isInUse = true) => {
  const film = createStore<FlowState>(() => restoreFilm({ files: FILES }));
  const footage = {
    state: createStore<FootageState>(() => ({ reach: 'online', confirmed: true })),
    confirm: async () => true,
  } as unknown as Footage;
  const scan = createSoundScan({ film, footage, inUse: createStore(() => isInUse) });
  return { film, scan, close: scan.follow(), state: () => film.getState().audioScan };
};

/**
 * The async form lets promises settle between timers, which the scan needs to get from one request
 * to the next.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
/**
 * A finished transcription with a single word, which comes back as one utterance with the same
 * text.
 */
const said = (text: string) => ({
  status: 'done',
  result: { words: [{ start: 1, end: 2, text }], language_code: 'en' },
});
/**
 * One string for each file in the order of the map, empty where nothing was heard; undefined while
 * there is no map.
 */
const speech = ({ map }: FlowState['audioScan']) =>
  map?.files.map(({ utterances }) => utterances?.map(({ text }) => text).join() ?? '');

// A 422 for one reel does not fail the scan: it ends as done, with a partial map and an empty
// place for that file.
test('a reel that cannot be read leaves the others their speech', async () => {
  openComputer({ reel_0: [said('I do')], reel_1: [422] });
  const { scan, state } = openFilm();
  void scan.ensureSoundScan();
  await pass(1000);
  expect(state()).toMatchObject({ status: 'done', map: { partial: true, language: 'en' } });
  expect(speech(state())).toEqual(['I do', '']);
});

test('what could not be read is read on request, and nothing else', async () => {
  const answers = { reel_0: [said('I do')], reel_1: [422] as unknown[] };
  const page = openComputer(answers);
  const { scan, state } = openFilm();
  void scan.ensureSoundScan();
  await pass(1000);
  // The retry first meets a 503, which keeps the scan going, so the old speech can be seen while
  // the missing one is awaited.
  answers.reel_1 = [503];
  void scan.ensureSoundScan({ retry: true });
  await pass(1000);
  // The other speech stays meanwhile.
  expect([state().status, speech(state())]).toEqual(['preparing', ['I do', '']]);
  answers.reel_1 = [said('me too')];
  await pass(60_000);
  expect(state()).toMatchObject({ status: 'done', map: { partial: false } });
  expect(speech(state())).toEqual(['I do', 'me too']);
  // Two uploads in total mean that the retry sent no reel again, and the single request for
  // `reel_0` that its result was reused.
  expect(page.puts).toHaveLength(2);
  expect(page.calls.filter(({ path }) => path.endsWith('result/reel_0'))).toHaveLength(1);
});

// The short and the long outage must end alike, with full speech and without a second upload of
// the first reel.
test.each([50, 600])(
  'a service that is away for %s seconds while sound goes up takes no speech away',
  async (seconds) => {
    const page = openComputer({ reel_0: [said('I do')], reel_1: [said('me too')] });
    const answer = page.answers;
    const gone = () => new Response('{}', { status: 503 });
    const { scan, state } = openFilm();
    // Only the upload request of the first reel has size 10. Everything else gets a 503, even the
    // result of that reel.
    page.answers = (call) => (call.body?.size === 10 ? answer(call) : gone());
    void scan.ensureSoundScan();
    await pass(seconds * 1000);
    expect(state().status).not.toBe('done');
    page.answers = answer;
    await pass(60_000);
    expect(state()).toMatchObject({ status: 'done', map: { partial: false } });
    expect(speech(state())).toEqual(['I do', 'me too']);
    expect(page.puts).toHaveLength(2);
  },
);

test('a transcription is begun three times before it is given up', async () => {
  const page = openComputer({ reel_0: [{ status: 'failed' }], reel_1: [said('I do')] });
  const { scan, state } = openFilm();
  void scan.ensureSoundScan();
  await pass(60_000);
  // `reel_0` fails each time and is begun twice more, while `reel_1` is begun once and keeps its
  // speech.
  expect(page.bodies('/veloran/audio-scan/start').map(({ scanId }) => scanId)).toEqual([
    ...['reel_0', 'reel_1', 'reel_0', 'reel_0'],
  ]);
  expect(speech(state())).toEqual(['', 'I do']);
});

// The 403 comes after one pending answer, when the other reel has already been read. The later
// request must use that speech and the sound already uploaded, so uploads stay at two.
test('whoever may not scan is not tried again, but goes on after a sign-in with what was read', async () => {
  const answers = { reel_0: [said('I do')], reel_1: [{ status: 'pending' }, 403] as unknown[] };
  const page = openComputer(answers);
  const { scan, state } = openFilm();
  void scan.ensureSoundScan();
  await pass(60_000);
  expect(state()).toMatchObject({ status: 'failed', retryable: false });
  answers.reel_1 = [said('me too')];
  void scan.ensureSoundScan({ retry: true });
  await pass(1000);
  expect(speech(state())).toEqual(['I do', 'me too']);
  expect(page.puts).toHaveLength(2);
  expect(page.calls.filter(({ path }) => path.endsWith('result/reel_0'))).toHaveLength(1);
});

test('sound that cannot be prepared is tried again after 15 and 30 seconds', async () => {
  const page = openComputer({});
  const asked: number[] = [];
  // Notes the time of each attempt in seconds, so that the waits can be worked out below.
  page.bridge.audioScanPrepare = async () => {
    asked.push(Date.now() / 1000);
    return { ok: false, error: 'audio reel failed' };
  };
  const { scan, state } = openFilm();
  void scan.ensureSoundScan();
  await pass(200_000);
  const [first = 0, ...retries] = asked;
  // Measured from the first attempt, so waits of 15 and 30 seconds appear as 15 and 45. The 200
  // seconds leave room for a third retry, which must not come.
  expect(retries.map((second) => Math.round(second - first))).toEqual([15, 45]);
  expect(state()).toMatchObject({ status: 'failed', error: 'audio reel failed', autoRetries: 2 });
});

test('a film that is opened again has its speech, one that wants none asks for none', async () => {
  const page = openComputer({ reel_0: [said('I do')], reel_1: [said('me too')] });
  const silent = openFilm(false);
  expect(await silent.scan.ensureSoundScan()).toBeNull();
  const first = openFilm();
  // The search for an earlier map, which began with the film, does not stand in for the scan.
  void first.scan.ensureSoundScan();
  await pass(1000);
  first.close();
  // Nobody asks this film for a scan; following it is enough to bring the written map back, and
  // the upload count stays at two.
  const { state } = openFilm();
  await pass(1000);
  expect(speech(state())).toEqual(['I do', 'me too']);
  expect(page.puts).toHaveLength(2);
});

test('a clip that is taken out while the sound is read takes only its own speech along', async () => {
  const answers = { reel_0: [said('I do')], reel_1: [{ status: 'pending' }] as unknown[] };
  const page = openComputer(answers);
  const { film, scan, state } = openFilm();
  void scan.ensureSoundScan();
  await pass(1000);
  film.setState({ files: FILES.slice(1) });
  // The scan goes on under the signature of the remaining file instead of starting over.
  expect(state()).toMatchObject({ status: 'preparing', signature: '/b.mp4' });
  answers.reel_1 = [said('me too')];
  // As the Tag page does when Generate is pressed.
  void scan.ensureSoundScan({ retry: true });
  await pass(10_000);
  expect(state()).toMatchObject({ status: 'done', signature: '/b.mp4' });
  expect(speech(state())).toEqual(['me too']);
  // The reel of the remaining clip was uploaded before the change and is not sent a second time.
  expect(page.puts).toHaveLength(2);
});

test('clips that were heard before more came have their speech again once those are taken out', async () => {
  const page = openComputer({ reel_0: [said('I do')], reel_1: [{ status: 'pending' }] });
  const heard = { path: '/a.mp4', utterances: [{ start: 1, end: 2, text: 'I do' }] };
  // Only the film with a single file has an earlier map. The scan of both never ends, because
  // `reel_1` stays pending.
  page.bridge.audioScanReadMap = async (files) =>
    files.length === 1 ? ({ files: [heard], _mapPath: '/maps/a' } as StoredSoundMap) : null;
  const { film, scan, state } = openFilm();
  const takeOut = async () => {
    film.setState({ files: FILES.slice(0, 1) });
    await pass(100);
    expect(state()).toMatchObject({ status: 'done', signature: '/a.mp4' });
    expect(speech(state())).toEqual(['I do']);
  };
  const scanAll = () => {
    film.setState({ files: FILES });
    void scan.ensureSoundScan();
  };
  await takeOut();
  scanAll();
  // Taken out before any time has passed, so the scan is dropped before it uploads sound. The
  // second round waits a second first and covers a scan that is well under way.
  await takeOut();
  expect(page.puts).toEqual([]);
  scanAll();
  await pass(1000);
  expect(state().status).toBe('preparing');
  await takeOut();
});

const filters = spawnSync('ffmpeg', ['-hide_banner', '-filters'], { encoding: 'utf8' }).stdout;

// The test needs ffmpeg's speech filter and is skipped where it is absent. The spaces match the
// whole name in the list.
test.skipIf(!filters.includes(' flite '))(
  'what is said in real clips is found in the clip that says it',
  async () => {
    const page = await openSignedInPage();
    try {
      const folder = page.app.folders.temp;
      const clip = (name: string, sound: string) =>
        makeMedia(folder, name, '-f', 'lavfi', '-i', sound, ...video(6), '-t', '6');
      // Speech starts after 2000 ms and is padded with silence, so in a clip of 6 seconds it must
      // lie between the bounds of 1.5 and 5.5 checked below.
      const speaks =
        "flite=text='we celebrate the wedding of two friends':voice=slt,adelay=2000,apad";
      const paths = await Promise.all([
        clip('quiet.mp4', 'anullsrc=r=16000'),
        clip('toast.mp4', speaks),
      ]);
      const map = await scanWeddingSound(paths.map((path) => ({ path, name: path })));
      // Files are found by path, so the test does not depend on their order in the map.
      const [quiet, toast] = paths.map(
        (path) => map.files.find((file) => file.path === path)?.utterances,
      );
      expect(quiet).toEqual([]);
      expect(toast?.[0]?.start).toBeGreaterThan(1.5);
      expect(toast?.at(-1)?.end).toBeLessThan(5.5);
    } finally {
      // The page is closed even when an expectation fails.
      await page.end();
    }
  },
);
