/*
 * Takes films through createRun with a fake service and fake timers, and looks at what is left in
 * the film's store, in the run's own state and among the requests. openFilm wires a film to a run
 * and follows it at once, as an open page would. Tests steer through values that are set anew
 * before each one: job is the answer about job_1, reviews holds what can still be fetched, and
 * page records calls and lets its answers and bridge be replaced. The clock moves only through
 * pass, so a new value of job needs a pass before the run can notice it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { DocumentaryPlan } from '../../../common/films/documentary.ts';
import type { FlowState, StoredFlow } from '../../../common/films/flow.ts';
import type { MusicBed } from '../../../common/films/songs.ts';
import { smallReview } from '../../../tests/support/board.ts';
import { type CloudPage, openCloudPage } from '../../../tests/support/cloud-page.ts';
import { scanOf, smallContract } from '../../../tests/support/film.ts';
import { memoryKeeper } from '../../../tests/support/open-board.ts';
import { createFirstRound } from '../../film/first-round.ts';
import { lastFilmOf } from '../../film/last-film.ts';
import { haveTagsChanged } from '../../film/model/file-tags.ts';
import { isInStep } from '../../film/model/plan-signature.ts';
import { NO_SPEECH } from '../../film/model/round-speech.ts';
import { NEW_SONG } from '../../film/model/song-list.ts';
import { restoreFilm } from '../../film/record.ts';
import { noteMoved } from '../../projects/library/moved-footage.ts';
import { createPreferences } from '../flow/preferences.ts';
import type { Music } from '../music/music.ts';
import type { FootageScan, SoundScan } from '../scans/scans.ts';
import type { FrameRateGate } from '../tag/frame-rates.ts';
import { createRun, type Run } from './run.ts';

const INTERRUPTED = 'The upload was interrupted.';
const CLIPS = ['a', 'b'].map((name) => ({
  ...{ path: `/${name}.mp4`, name: `${name}.mp4`, duration: 5 },
  tag: 'party',
}));

let page: CloudPage;
/** What the service says of the job. */
let job: object | Response;
/**
 * Each fetch takes the next one from the front; null means that the review cannot be had yet.
 */
let reviews: unknown[];
/** What the page does before it goes. */
let leavePage = () => {};

beforeEach(() => {
  vi.useFakeTimers();
  reviews = [smallReview()];
  job = { status: 'processing', uploadsComplete: true };
  page = openCloudPage({
    fetchJson: async () => ({ ok: true, data: reviews.shift() }),
  });
  Object.assign(window, {
    // Keeps the listener that follow registers for beforeunload, so that a test can leave the page
    // by calling leavePage.
    addEventListener: (_event: string, listener: (event: object) => void) => {
      leavePage = () => listener({ isTrusted: true });
    },
    removeEventListener: () => {},
  });
  // A Response is handed out as a clone, since its body can be read only once and the job may be
  // asked for repeatedly.
  page.answers = ({ method, path }) =>
    method === 'GET' && path === '/jobs/job_1'
      ? job instanceof Response
        ? job.clone()
        : job
      : undefined;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const refusal = (status: number, detail = 'No.') =>
  new Response(JSON.stringify({ detail }), { status });

/**
 * What is stored is spread last and replaces the defaults, so a cloudJobId given here is watched
 * from the start. Without a script the film is sent as no documentary.
 */
const openFilm = (stored: StoredFlow = {}, script: DocumentaryPlan | null = null) => {
  const film = createStore<FlowState>(() =>
    restoreFilm({
      files: CLIPS,
      dupScan: scanOf(CLIPS),
      preflightContract: smallContract(),
      sections: [{ id: 'party', start: 0, end: 4 }],
      ...stored,
    }),
  );
  const run = createRun({
    film,
    saving: { begin: async () => {}, flush: () => {}, close: () => {} },
    chapter: () => null,
    chosenName: async () => 'Noa & Dan',
    preferences: createPreferences({ ...memoryKeeper(), key: 'wishes' }),
    documentary: { prepare: async () => script, asked: () => NO_SPEECH },
    music: { buildBed: async () => ({ path: '/bed.wav', duration: 4 }) as MusicBed } as Music,
    footageScan: { ensureDupScan: async () => film.getState().dupScan } as unknown as FootageScan,
    soundScan: { ensureSoundScan: async () => {}, isInUse: () => false } as unknown as SoundScan,
    frameRates: {
      state: createStore(() => ({ fpsByPath: {}, inCameraSlowByPath: {} })),
    } as unknown as FrameRateGate,
    firstRound: createFirstRound(film),
    readBoard: async () => {},
    showFilm: () => film.setState({ stepIndex: 4 }),
  });
  const close = run.follow();
  return { film, run, close };
};

/**
 * Promises get their turn between the timers, which the chains of awaits in a run depend on.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const cancelled = () => page.bodies('/jobs/job_1/cancel').length;

test('a film goes up, and comes back with its review however often that is asked for', async () => {
  // The job will be done before its review can be fetched: the first fetch gives null, and the
  // film must stay without a review until the next one.
  reviews = [null, smallReview()];
  const { film, run } = openFilm({ songs: [{ name: 'First dance' }, { name: 'Last dance.wav' }] });
  void run.generate();
  await pass(1000);
  // The ending of "Last dance.wav" is taken off before the names are joined, and a single .wav is
  // put at the end.
  expect(page.bodies('/jobs')).toMatchObject([
    { name: 'Noa & Dan', settings: { songFilename: 'First dance + Last dance.wav' } },
  ]);
  expect(page.bodies('/jobs/job_1/submit')).toHaveLength(1);
  expect(film.getState()).toMatchObject({ cloudJobId: 'job_1', generateState: 'running' });
  expect(run.state.getState()).toMatchObject({ requested: false, phase: 'analysis' });
  job = { status: 'processing', uploadsComplete: true, progress: 50 };
  await pass(4000);
  expect(run.state.getState().stage).toBe('Understanding every moment…');
  job = { status: 'done', uploadsComplete: true, selectedClipsUrl: 'http://localhost:1/review' };
  await pass(4000);
  expect(film.getState().review).toBeNull();
  await pass(4000);
  expect(film.getState()).toMatchObject({ stepIndex: 4, generateState: 'running' });
  expect(film.getState().review).toEqual(smallReview());
});

test('the clips of a section that was removed before the film was made ask for a new one once it is back', async () => {
  const cake = { path: '/cake.mp4', name: 'cake.mp4', duration: 5, tag: 'cake' };
  const files = [...CLIPS, cake];
  const { film, run } = openFilm({ files, dupScan: scanOf(files) });
  void run.generate();
  await pass(1000);
  // The upload has been answered by now, so these sections are the ones noted in made. The cake
  // section added next is not among them.
  const { sections: asked } = film.getState();
  const sections = [...asked, { id: 'cake', start: 4, end: 8 }];
  film.setState({ sections });
  job = { status: 'done', uploadsComplete: true, selectedClipsUrl: 'http://localhost:1/review' };
  await pass(4000);
  const isChanged = (changes: Partial<FlowState>) =>
    haveTagsChanged({ ...film.getState(), ...changes });
  expect(film.getState().review).not.toBeNull();
  expect([isChanged({}), isChanged({ sections: asked }), isChanged({ sections: [] })]).toEqual([
    ...[true, false, false],
  ]);
});

/**
 * The first call runs up to its await before the second begins, so the second finds the film of
 * before already back and must leave it alone.
 */
const cancelTwice = (run: Run) =>
  Promise.all([run.cancel({ isTrusted: true }), run.cancel({ isTrusted: true })]);

test.each<[string, object, (run: Run) => unknown]>([
  ['fails', { status: 'error' }, () => {}],
  ['is cancelled', { status: 'processing', uploadsComplete: true }, cancelTwice],
  [
    'gives a film that cannot be rendered',
    { status: 'done', uploadsComplete: true, selectedClipsUrl: 'http://localhost:1/review' },
    (run) => run.dismiss(),
  ],
])('a chapter has its film of before again when another one %s', async (_how, answer, end) => {
  const review = { ...smallReview(), schema: 'before' };
  const drafts = [{ round: 1, moviePath: '/1.mp4', picks: [], total: 4, createdAt: '' }];
  const before = { review, cloudJobId: 'job_0', drafts, initialRoundPreparedJobId: 'job_0' };
  const finished = restoreFilm({ ...before, chapterStorageId: 'outro_1', generateState: 'done' });
  job = answer;
  // Here job_1 is on its way while lastFilm holds the finished film of job_0. When job_1 comes to
  // nothing, the last film is spread over the state after generateState, so even a failure ends as
  // 'done' and not as 'error'.
  const { film, run } = openFilm({
    chapterStorageId: 'outro_1',
    cloudJobId: 'job_1',
    lastFilm: lastFilmOf(finished),
  });
  await pass(1000);
  await end(run);
  expect(film.getState()).toMatchObject({ ...before, generateState: 'done', lastFilm: null });
});

test.each([
  [
    'failed',
    { status: 'error', errorMessage: 'No clip is tagged Party.' },
    'No clip is tagged Party.',
  ],
  ['failed without a word', { status: 'error' }, 'Something went wrong. Please try again.'],
  ['was cancelled', { status: 'cancelled', uploadsComplete: true }, ''],
  ['lost its upload', { status: 'cancelled', uploadsComplete: false }, INTERRUPTED],
  ['waits for files that nobody brings', { status: 'awaiting_upload' }, INTERRUPTED],
  ['was deleted', refusal(404), 'The service no longer has this film.'],
])(
  'an opened film whose job %s says so, and can be generated again',
  async (_case, found, error) => {
    // A 500 tells nothing about the film itself, so its job has to be kept and asked for again.
    job = refusal(500);
    const { film, run } = openFilm({ cloudJobId: 'job_1', generateState: 'running' });
    await pass(1000);
    expect(film.getState().cloudJobId).toBe('job_1');
    job = found;
    await pass(4000);
    expect(film.getState()).toMatchObject({
      cloudJobId: null,
      generateState: 'error',
      files: CLIPS,
    });
    expect(run.state.getState().error).toBe(error);
    // A Response has a status too, but there it is the number 404, so the deleted job expects no
    // cancelling either.
    expect(cancelled()).toBe('status' in found && found.status === 'awaiting_upload' ? 1 : 0);
    job = { status: 'processing', uploadsComplete: true };
    void run.generate();
    await pass(1000);
    expect(film.getState()).toMatchObject({ cloudJobId: 'job_1', generateState: 'running' });
    expect(run.state.getState().error).toBe('');
  },
);

test('a film that is cancelled while its job is created leaves none behind', async () => {
  const { film, run } = openFilm();
  // The cancel comes before the job's id is known and so has no job to end itself. The one request
  // counted below comes from onJobCreated, which finds its signal aborted.
  page.answers = ({ path }) => {
    if (path === '/jobs') void run.cancel({ isTrusted: true });
  };
  void run.generate();
  await pass(1000);
  expect(film.getState()).toMatchObject({ cloudJobId: null, generateState: 'idle' });
  expect(cancelled()).toBe(1);
  expect(page.puts).toEqual([]);
});

test('a film that is cancelled while it goes up can be asked for again at once', async () => {
  const { run } = openFilm();
  page.bridge.makeProxy = () => new Promise(() => {});
  const settled = vi.fn();
  void run.generate().then(settled);
  await pass(1000);
  void run.cancel({ isTrusted: true });
  // No time needs to pass: cancel clears running before givenUp goes on, which skips the pause of
  // 3000 ms for an upload's last words.
  await pass(0);
  expect(settled).toHaveBeenCalled();
});

test('a film whose clips were found elsewhere while it went up knows where they lie, and their names', async () => {
  const { film, run } = openFilm();
  const { answers } = page;
  page.answers = (call) => {
    if (call.path.endsWith('/submit'))
      film.setState(({ files }) => {
        // While the submit is being answered both paths change, but only the move of a.mp4 is
        // noted, and b.mp4 is dropped from the film. The film that was made must follow a.mp4 and
        // still hold b.mp4 as it was sent.
        const now = files.map((file) => ({ ...file, path: `/archive${file.path}` }));
        return { files: noteMoved(now, new Map([['/a.mp4', '/archive/a.mp4']])).slice(0, 1) };
      });
    return answers(call);
  };
  void run.generate();
  await pass(1000);
  expect(film.getState().made?.files).toMatchObject([
    { path: '/archive/a.mp4', earlierPaths: ['/a.mp4'], cloudName: 'a.mp4' },
    { path: '/b.mp4', cloudName: 'b.mp4' },
  ]);
});

test('a film that is ready before its upload is answered stays ready, and is not taken for the one before it', async () => {
  const { film, run } = openFilm();
  const before = { songs: [{ ...NEW_SONG, path: '/before.mp3' }], sections: [], files: [] };
  // This belongs to an earlier film. As long as the upload is unanswered, onReview has to pass it
  // over and note the present songs, sections and files instead.
  film.setState({ made: { ...before, speech: null } });
  let answer = () => {};
  const { answers } = page;
  page.answers = (call) =>
    call.path.endsWith('/submit')
      ? new Promise((submitted) => {
          answer = () => submitted({});
        })
      : answers(call);
  void run.generate();
  await pass(100);
  job = { status: 'done', uploadsComplete: true, selectedClipsUrl: 'http://localhost:1/review' };
  await pass(5000);
  expect(isInStep(film.getState())).toBe(true);
  film.setState({ generateState: 'done' });
  // The late answer ends the upload and no more: it must not set the finished film back to
  // running.
  answer();
  await pass(100);
  expect(run.state.getState().requested).toBe(false);
  expect(film.getState()).toMatchObject({ cloudJobId: 'job_1', generateState: 'done' });
});

test('an upload that fails says why, also when its job is seen to end first', async () => {
  const { film, run } = openFilm();
  page.bridge.makeProxy = async () => ({ ok: false, error: 'broken', code: 'proxy_failed' });
  // Should the watch see this end first, it aborts the upload, but givenUp holds that back for
  // 3000 ms, so the upload's own reason still comes through.
  job = { status: 'cancelled', uploadsComplete: false };
  void run.generate();
  await pass(10_000);
  expect(run.state.getState().error).toBe('Could not prepare a.mp4. Check the file and try again.');
  expect(film.getState()).toMatchObject({ cloudJobId: null, generateState: 'error' });
});

test('an upload that hangs ends with its job, which was cancelled elsewhere', async () => {
  const { film, run } = openFilm();
  // This upload never settles, so only the abort can end it, and the reason that the watch gave
  // becomes the error. The ten seconds below have room for that and the pause of 3000 ms.
  page.bridge.makeProxy = () => new Promise(() => {});
  job = { status: 'cancelled', uploadsComplete: false };
  void run.generate();
  await pass(10_000);
  expect(run.state.getState()).toMatchObject({ requested: false, error: INTERRUPTED });
  expect(film.getState()).toMatchObject({ cloudJobId: null, generateState: 'error' });
});

test.each([
  ['is closed', ({ close }: ReturnType<typeof openFilm>) => close()],
  ['waits long for the next page', () => leavePage()],
])(
  'a film that goes up while its page %s ends its job and keeps it in mind',
  async (_case, leave) => {
    let arrive = () => {};
    page.bridge.makeProxy = () =>
      new Promise((resolve) => {
        // Called after the page was left: a proxy that comes late must not carry the upload on.
        arrive = () => resolve({ ok: true, proxyPath: '/a.proxy', cached: true });
      });
    const opened = openFilm();
    const { film, run } = opened;
    void run.generate();
    await pass(1000);
    leave(opened);
    arrive();
    job = { status: 'cancelled', uploadsComplete: false };
    // Shorter than the 60,000 ms after which a page that stayed follows its job again. Until then
    // the cancelled job is not read here, so the film keeps job_1 as running for whoever opens it
    // next.
    await pass(30_000);
    expect(cancelled()).toBe(1);
    expect(film.getState()).toMatchObject({ cloudJobId: 'job_1', generateState: 'running' });
  },
);
