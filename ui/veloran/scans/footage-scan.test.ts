/*
 * Runs the footage scan against a stubbed desktop bridge, a stubbed service and fake timers, from
 * the extraction of stills to the finished review. openFilm builds a film with its footage and
 * starts following it; tests then change the files, the reach or the service's replies and let
 * time pass. The number of scans started and the ids cancelled show whether the service was asked
 * too often or not at all. Timers, globals and the page are set up anew for each test, while the
 * user counter runs on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { DupScanUnit } from '../../../common/bridge/scans.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { DupScanSession } from '../../../common/films/footage-scan.ts';
import { testToken } from '../../../tests/support/application.ts';
import { type CloudPage, openCloudPage } from '../../../tests/support/cloud-page.ts';
import { scanOf } from '../../../tests/support/film.ts';
import { isDupScanComplete } from '../../film/model/scan-records.ts';
import { restoreFilm } from '../../film/record.ts';
import { useSession } from '../../service/session.ts';
import { createFootage, type Footage, type FootageState } from '../footage/footage.ts';
import { createFootageScan } from './footage-scan.ts';

// Drawn and looked at on the real application.
vi.mock(import('./contact-sheets.ts'), async (load) => ({
  ...(await load()),
  renderContactSheets: async function* (units: unknown[]) {
    // The pictures are empty, but their number is that of the real generator, one for three units
    // begun, so that the uploads match the sheet count.
    for (let sheet = 0; sheet < Math.ceil(units.length / 3); sheet++) yield new Uint8Array();
  },
}));

/**
 * Tests replace its answers and bridge functions while a film is open, so a change applies from
 * the next call on.
 */
let page: CloudPage;
/** Replies to questions about scans; the usual one finds nothing to complain about. */
let results: (scanId: string) => unknown;
/**
 * The numbers under which sheets were written, in the order of writing.
 */
let sheets: number[];
/**
 * Not reset between tests: each one signs in as another user, so a finished scan kept for one user
 * cannot serve the next test.
 */
let films = 0;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} });
  sheets = [];
  const candidates = new Map<string, { id: number }[]>();
  page = openCloudPage({
    dupExtractFrames: async (files) => {
      // Ids count from 1 within a call, and each clip gives one unit from 0 to 5 whatever its
      // duration says.
      const plan = files.map((file, index): DupScanUnit => {
        const unit = { id: index + 1, isLong: false, ts: 0, start: 0, end: 5 };
        return { ...file, ...unit, timestamps: [1, 2, 3] };
      });
      // Three stills a unit, as readRow and the three timestamps demand.
      const thumbs = Object.fromEntries(plan.map(({ id }) => [id, ['a', 'b', 'c']]));
      return { ok: true, layout: 'triplet_9_v1', plan, thumbs, unreadable: [] };
    },
    // Capture times lie one minute apart in the order of the paths, which the first test finds
    // again as steps of 60 seconds.
    getCaptureTimes: async (paths) =>
      Object.fromEntries(paths.map((path, place) => [path, 1_781_938_800_000 + 60_000 * place])),
    dupWriteSheet: async (_picture, index) => {
      sheets.push(index);
      return { ok: true, path: `/sheet-${index}.jpg` };
    },
  });
  // Finished scans are kept for their owner.
  const tokens = { access_token: testToken(`usr_${++films}`), refresh_token: 'r' };
  useSession.setState({ tokens: { ...tokens, token_type: 'bearer' } });
  // The reply names exactly the candidates that were sent under this scan id; one left out or
  // added would make the answer no result.
  results = (id) => ({
    status: 'done',
    groups: [],
    quality: candidates.get(id)?.map((unit) => ({ shot: unit.id, potential: 1, section: 'party' })),
    qualityVersion: 1,
  });
  // Plays the service: it hands out a scan id with one upload for each sheet announced, accepts
  // the submission, and answers any other GET from results.
  page.answers = ({ method, path, body }) => {
    if (path === '/veloran/dup-scan') {
      // Ids follow the order of the requests within a test, so a test can tell a second round from
      // the first by its numbers.
      const scanId = `scan_${candidates.size + 1}`;
      candidates.set(scanId, body.candidates);
      const uploads = Array.from({ length: body.sheet_count }, () => ({ url: 'put:' }));
      return { scanId, uploads, layout: 'triplet_9_v1', qualityVersion: 1 };
    }
    if (path.endsWith('/submit')) return { ok: true };
    return method === 'GET' ? results(path.split('/').at(-1) ?? '') : undefined;
  };
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const clips = (count: number): FootageFile[] =>
  Array.from({ length: count }, (_clip, index) => ({
    path: `/card/${index}.mp4`,
    name: `${index}.mp4`,
    duration: 5,
  }));

interface Opened {
  files: FootageFile[];
  dupScan?: DupScanSession;
  state?: Partial<FootageState>;
  reusable?: DupScanSession | null;
}

/**
 * Opens a film as the application would, from a stored record, and starts following it at once. A
 * dupScan handed in is therefore taken up, polled or retried without a call of ensureDupScan.
 */
const openFilm = ({ files, dupScan, state = { confirmed: true }, reusable = null }: Opened) => {
  const film = createStore<FlowState>(() => restoreFilm({ projectId: 'proj_1', files, dupScan }));
  const own = createFootage(film, async () => []);
  own.state.setState({ reach: 'online', ...state });
  const footage: Footage = {
    ...own,
    // Confirming succeeds whenever the drive is there, so no test has to answer a question to the
    // user.
    confirm: async () => footage.state.getState().reach === 'online',
  };
  const scan = createFootageScan({ film, footage, findReusable: async () => reusable });
  const close = scan.follow();
  const session = () => film.getState().dupScan;
  return { film, footage, scan, session, close };
};

/**
 * The async variant lets promises settle between the timers, which the chains of requests and
 * pauses need.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const started = () => page.bodies('/veloran/dup-scan').length;
/**
 * The ids in the order of cancelling; calls to other paths add an empty list and so vanish.
 */
const cancelled = () =>
  page.calls.flatMap(({ path }) => /dup-scan\/(.+)\/cancel/.exec(path)?.[1] ?? []);

test('thirty clips go up in five batches and come back with their moments', async () => {
  const { scan, session } = openFilm({ files: clips(30) });
  await scan.ensureDupScan();
  await pass(100);
  // Six clips a batch make two sheets, numbered from 1 above ten thousand times the batch. They
  // are sorted because the order of writing between batches is not what is tested.
  expect(sheets.toSorted((a, b) => a - b)).toEqual(
    [0, 1, 2, 3, 4].flatMap((batch) => [batch * 10_000 + 1, batch * 10_000 + 2]),
  );
  expect(session()).toMatchObject({
    status: 'done',
    scanIds: ['scan_1', 'scan_2', 'scan_3', 'scan_4', 'scan_5'],
  });
  expect(session().qualityReview?.units).toHaveLength(30);
  const sent = page.bodies('/veloran/dup-scan').flatMap(({ candidates }) => candidates);
  expect(sent.map(({ filmed }) => filmed)).toEqual(clips(30).map((_clip, index) => 60 * index));
  // A complete scan with its review is returned as it is, so the count of requests stays at five.
  await scan.ensureDupScan();
  expect(started()).toBe(5);
});

test('a scan tells how far it is, from the first clip to the last answer', async () => {
  const extract = page.bridge.dupExtractFrames;
  page.bridge.dupExtractFrames = async (files, onProgress) => {
    // Reports once for each clip, so that the share has twelve steps before anything is uploaded.
    for (const [index] of files.entries()) onProgress?.((index + 1) / files.length);
    return extract(files);
  };
  const answer = results;
  // One scan answers and the others stay open, which holds the session in waiting with part of the
  // last stretch done.
  results = (id) => (id === 'scan_1' ? answer(id) : { status: 'pending' });
  const { scan, session } = openFilm({ files: clips(12) });
  const shown: number[] = [];
  scan.progress.subscribe(({ share }) => shown.push(share));
  await scan.ensureDupScan();
  await pass(100);
  expect(session().status).toBe('waiting');
  // Sorting changes nothing when the share never falls.
  expect(shown).toEqual(shown.toSorted((a, b) => a - b));
  expect(new Set(shown).size).toBeGreaterThan(12);
  // Sending makes up 0.8 and the answered scans share the other 0.2, so some but not all answers
  // lie strictly between 0.8 and 1.
  const waiting = shown.at(-1);
  expect(waiting).toBeGreaterThan(0.8);
  expect(waiting).toBeLessThan(1);
});

test('an unreadable clip is left out by name, and the others are checked', async () => {
  const extract = page.bridge.dupExtractFrames;
  // The clip is missing from the plan and named as unreadable, the two signs by which the scan
  // learns of it.
  page.bridge.dupExtractFrames = async (files) => {
    const found = await extract(files.filter(({ path }) => path !== '/card/1.mp4'));
    return { ...found, unreadable: ['/card/1.mp4'] } as typeof found;
  };
  const { film, footage, scan, session } = openFilm({ files: clips(3) });
  await scan.ensureDupScan();
  await pass(100);
  expect(isDupScanComplete(session(), film.getState().files, true)).toBe(true);
  const names = () => film.getState().fpsSkippedFiles.map(({ name }) => name);
  expect([film.getState().files.length, names()]).toEqual([2, ['1.mp4']]);
  // Its folder is added once more.
  footage.changeFiles(clips(3));
  // The same clip is unreadable again, and must be listed once and not twice.
  await scan.ensureDupScan();
  await pass(100);
  expect([film.getState().files.length, names()]).toEqual([2, ['1.mp4']]);
});

test('a check that failed begins by itself once a clip is removed', async () => {
  const answer = results;
  results = () => ({ status: 'failed' });
  const { film, scan, session } = openFilm({ files: clips(3) });
  await scan.ensureDupScan();
  // A minute is enough for both automatic retries to run out.
  await pass(60_000);
  expect(session()).toMatchObject({ status: 'failed', autoRetries: 2 });
  results = answer;
  // Nothing calls ensureDupScan here: the changed files alone have to bring the check back,
  // although its retries were used up.
  film.setState({ files: clips(2) });
  await pass(100);
  expect(session().status).toBe('done');
});

test('a clip whose sound outlasts its picture is scanned whole', async () => {
  const [clip] = clips(1);
  // The planned unit ends at 5 while the file lasts 5.6, and the scan must still count as
  // complete.
  const { film, scan, session } = openFilm({ files: [{ ...clip, duration: 5.6 } as FootageFile] });
  await scan.ensureDupScan();
  await pass(100);
  expect(isDupScanComplete(session(), film.getState().files, true)).toBe(true);
});

/**
 * The one valid entry for a single clip; the cases below spoil the answer around it or raise its
 * potential to 2.
 */
const quality = { shot: 1, potential: 1, section: 'party' };

test.each([
  ['it failed', { status: 'failed' }],
  [
    'the groups are no lists',
    { status: 'done', groups: [5], quality: [quality], qualityVersion: 1 },
  ],
  ['a clip is missing', { status: 'done', groups: [], quality: [], qualityVersion: 1 }],
  [
    'it found more than there is',
    { status: 'done', groups: [], quality: [{ ...quality, potential: 2 }], qualityVersion: 1 },
  ],
  ['nobody reviewed the footage', { status: 'done', groups: [], quality: [quality] }],
])('an answer is no result when %s; it is tried twice more', async (_case, answer) => {
  results = () => answer;
  const { scan, session } = openFilm({ files: clips(1) });
  await scan.ensureDupScan();
  await pass(100);
  // After the first failure no automatic retry has been counted yet.
  expect(session()).toMatchObject({ status: 'failed', reason: 'scan_failed', autoRetries: 0 });
  await pass(60_000);
  expect(session()).toMatchObject({ status: 'failed', autoRetries: 2 });
  // One clip is one scan, so the first attempt and two retries make three.
  expect(started()).toBe(3);
});

test('where the service does not scan, nobody asks again', async () => {
  page.answers = () => ({ disabled: true });
  const { scan, session } = openFilm({ files: clips(4) });
  await scan.ensureDupScan();
  await pass(60_000);
  expect(session()).toMatchObject({ status: 'failed', reason: 'disabled' });
  // Four clips go up as four scans in the single attempt; a retry would raise the number.
  expect(started()).toBe(4);
});

test('a scan without an answer is asked about again, and never sent again', async () => {
  const answer = results;
  results = () => ({ status: 'pending' });
  const { scan, session } = openFilm({ files: clips(1) });
  await scan.ensureDupScan();
  // Just past the ten minutes a waiting scan is given.
  await pass(600_100);
  expect(session()).toMatchObject({ status: 'failed', reason: 'timeout' });
  results = answer;
  await pass(4000);
  expect(session().status).toBe('done');
  // The retry after a timeout found the answer under the old id; a second request would have
  // uploaded the same footage again.
  expect(started()).toBe(1);
});

test('a film that was closed meanwhile goes on waiting, as long as its scan had left', async () => {
  results = () => ({ status: 'pending' });
  const first = openFilm({ files: clips(1) });
  await first.scan.ensureDupScan();
  await pass(500_000);
  first.close();
  // The stored session brings its start along, and the footage is not confirmed, as after a
  // restart of the application. Waiting needs no footage, so it goes on all the same.
  const { session } = openFilm({
    files: clips(1),
    dupScan: first.session(),
    state: { confirmed: false },
  });
  // 500 and 90 seconds make 590, still within the ten minutes; the next 10.1 pass them. A limit
  // counted from the reopening would not end here.
  await pass(90_000);
  expect(session().status).toBe('waiting');
  await pass(10_100);
  expect(session()).toMatchObject({ status: 'failed', reason: 'timeout' });
  expect(started()).toBe(1);
});

// Away for 0 ms, the film comes back in the middle of the 30 seconds of extraction. Away for 60
// seconds, it comes back when the extraction has long ended without it.
test.each([
  ['read', 0],
  ['looked at', 60_000],
])('footage that was %s when its film opens again is checked once', async (_step, awayMs) => {
  const extract = page.bridge.dupExtractFrames;
  page.bridge.dupExtractFrames = async (files, onProgress) => {
    onProgress?.(0.5);
    await new Promise((later) => setTimeout(later, 30_000));
    return extract(files);
  };
  const left = openFilm({ files: clips(2) });
  await left.scan.ensureDupScan();
  await pass(100);
  // The session as it was saved while still preparing, before any scan result was in it.
  const kept = left.session();
  left.close();
  await pass(awayMs);
  const { session, scan } = openFilm({ files: clips(2), dupScan: kept });
  if (awayMs === 0) {
    expect(session().status).toBe('preparing');
    expect(scan.progress.getState().share).toBeGreaterThan(0);
  }
  await pass(30_000);
  expect(session().status).toBe('done');
  // Two clips, two scans: the reopened film joined the upload that was under way instead of
  // beginning its own.
  expect(started()).toBe(2);
});

test('a check that failed is tried again also when its film was closed meanwhile', async () => {
  const answer = results;
  results = () => ({ status: 'failed' });
  const left = openFilm({ files: clips(1) });
  await left.scan.ensureDupScan();
  await pass(100);
  left.close();
  results = answer;
  const { session } = openFilm({ files: clips(1), dupScan: left.session(), state: {} });
  expect(session().status).toBe('failed');
  // Four seconds cover the wait before the first retry.
  await pass(4000);
  expect(session().status).toBe('done');
});

test('nobody asks for the scan of a film that was closed while an answer was on its way', async () => {
  let asked = 0;
  results = async () => {
    asked += 1;
    // The film is closed at about 100 ms, while this reply is still 900 ms away, so it arrives
    // when nobody follows the session any more.
    await new Promise((later) => setTimeout(later, 1000));
    return { status: 'pending' };
  };
  const { scan, close } = openFilm({ files: clips(1) });
  await scan.ensureDupScan();
  await pass(100);
  close();
  await pass(60_000);
  // The late reply says pending, which would otherwise set the timer for another question.
  expect(asked).toBe(1);
});

test('more footage begins a new scan, once the earlier one is off the service', async () => {
  const { film, scan, session } = openFilm({ files: clips(2) });
  await scan.ensureDupScan();
  await pass(100);
  film.setState({ files: clips(3) });
  await scan.ensureDupScan();
  await pass(100);
  // Both scans of the first round are cancelled, and the three clips are sent as three new ones,
  // not just the added clip.
  expect(cancelled()).toEqual(['scan_1', 'scan_2']);
  expect(session()).toMatchObject({ status: 'done', scanIds: ['scan_3', 'scan_4', 'scan_5'] });
});

test('the next wedding’s clips, which lie where those of the last one lay, are checked themselves', async () => {
  let bytes = 1;
  // A path counts as present when no size is asked for or when the size asked for is that of the
  // file now there. After bytes becomes 2, clips noted with 1 are no longer found.
  page.bridge.checkFilesExist = async (paths, marks = []) =>
    paths.map((_path, at) => [undefined, bytes].includes(marks[at]?.bytes));
  const extract = page.bridge.dupExtractFrames;
  page.bridge.dupExtractFrames = async (files) => {
    const found = await extract(files);
    if (!found.ok) return found;
    // The size goes into the plan, and so into the session, where it is compared later.
    return { ...found, plan: found.plan.map((unit) => ({ ...unit, bytes })) };
  };
  const { footage, scan, session } = openFilm({ files: clips(1) });
  await scan.ensureDupScan();
  await pass(100);
  // The sizes still agree here, so the second call must keep the finished scan.
  await scan.ensureDupScan();
  await pass(100);
  expect(session()).toMatchObject({ status: 'done', scanIds: ['scan_1'] });
  footage.changeFiles([]);
  bytes = 2;
  footage.changeFiles(clips(1));
  // The step from checking to online makes the scan compare sizes again, without a call of
  // ensureDupScan.
  footage.state.setState({ reach: 'checking' });
  footage.state.setState({ reach: 'online' });
  await pass(0);
  expect(session().status).toBe('idle');
  await scan.ensureDupScan();
  await pass(100);
  expect(session()).toMatchObject({ status: 'done', scanIds: ['scan_2'] });
});

test('what an overtaken scan brings changes nothing', async () => {
  const { film, scan, session } = openFilm({ files: clips(2) });
  const extract = page.bridge.dupExtractFrames;
  page.bridge.dupExtractFrames = async (files) => {
    // Two clips take five seconds and three take none, so the earlier scan returns when the later
    // one already holds the session.
    await new Promise((later) => setTimeout(later, files.length === 2 ? 5000 : 0));
    return extract(files);
  };
  await scan.ensureDupScan();
  film.setState({ files: clips(3) });
  await scan.ensureDupScan();
  await pass(10_000);
  expect(session()).toMatchObject({ status: 'done', scanIds: ['scan_1', 'scan_2', 'scan_3'] });
  expect(session().qualityReview?.units).toHaveLength(3);
});

test('the finished scan of another film serves, whatever else it has seen', async () => {
  // The reusable scan is taken over just by opening the film; its id comes from scanOf, since no
  // request was made.
  const { session } = openFilm({ files: clips(2), reusable: scanOf(clips(3)) });
  await pass(100);
  expect(session().scanIds).toEqual(['scan_1']);
  expect(started()).toBe(0);
});

test('a failed scan waits for the drive with the footage', async () => {
  const answer = results;
  results = () => ({ status: 'failed' });
  const { scan, footage, session } = openFilm({ files: clips(1) });
  await scan.ensureDupScan();
  await pass(100);
  footage.state.setState({ reach: 'offline' });
  results = answer;
  await pass(60_000);
  // A minute offline uses up no retry, so the full number is left once the drive is back.
  expect(session()).toMatchObject({ status: 'failed', autoRetries: 0 });
  footage.state.setState({ reach: 'online' });
  // The time of the retry has long passed by then, so it runs at once instead of after another
  // full delay.
  await pass(100);
  expect(session().status).toBe('done');
});

test('a service that refuses a check is not asked for ever', async () => {
  page.answers = () => new Response('{}', { status: 500 });
  const { scan, session } = openFilm({ files: clips(1) });
  await scan.ensureDupScan();
  await pass(600_000);
  expect(session()).toMatchObject({ status: 'failed', autoRetries: 2 });
  // Ten minutes of refusals bring no more than the first attempt and its two retries.
  expect(started()).toBe(3);
});

test('a check that failed while the service was away goes on once that answers', async () => {
  const { answers } = page;
  page.answers = () => {
    throw new TypeError('Failed to fetch');
  };
  const { scan, session } = openFilm({ files: clips(1) });
  await scan.ensureDupScan();
  await pass(120_000);
  // The retries are spent, so what follows is owed to the service answering again and not to a
  // retry still due.
  expect(session()).toMatchObject({ status: 'failed', autoRetries: 2 });
  page.answers = answers;
  await pass(20_000);
  expect(session().status).toBe('done');
});
