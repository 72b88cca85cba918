/*
 * Pins down how a stored movie comes back after the app was left. The first tests feed plain
 * records to the pure steps: merging a film's copies, bringing a run up to its job, and choosing
 * the chapter to open. The later ones run restoreSavedProject as a whole through `reopen`, whose
 * fake service builds its answers from the ids it is given. A result therefore shows which copy,
 * job or address it came from.
 */
import { expect, test } from 'vitest';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { Review } from '../../../common/films/review.ts';
import type {
  FullMovieChapter,
  FullMovieState,
} from '../../../common/projects/full-movie-project.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { mergeFlowSnapshots } from './flow-copies.ts';
import { chapterToOpen, restoreSavedProject } from './reopen-movie.ts';
import { type RunRecord, runStateFromJob } from './run-state.ts';

/**
 * Rounds count from 1 but their paths from 0: rounds(2) gives round 1 at /0.mp4 and round 2 at
 * /1.mp4. The test of missing files below relies on that shift.
 */
const rounds = (count: number) =>
  Array.from({ length: count }, (_, place) => ({ round: place + 1, moviePath: `/${place}.mp4` }));

/**
 * The name sits in weddingDate merely to show in the result which copy won. Copies share job j1
 * unless `more` says otherwise, since a copy of another job is not taken.
 */
const copy = (name: string, count: number, more: StoredFlow = {}): StoredFlow => ({
  cloudJobId: 'j1',
  weddingDate: name,
  drafts: rounds(count),
  ...more,
});

const file = { path: '/a.mp4', name: 'a.mp4' };
const song = { path: '/a.mp3', name: 'a' };

test.each<[string, StoredFlow, StoredFlow[], StoredFlow]>([
  ['the most rounds win', copy('own', 0), [copy('two', 2), copy('three', 3)], copy('three', 3)],
  ['the first of equals wins', copy('own', 0), [copy('a', 2), copy('b', 2)], copy('a', 2)],
  [
    'another job’s film never wins',
    copy('own', 1),
    [copy('other', 9, { cloudJobId: 'j2' })],
    copy('own', 1),
  ],
  [
    'without rounds footage decides, and songs without a path replace none',
    copy('own', 0, { songs: [song] }),
    [copy('empty', 0), copy('full', 0, { files: [file], songs: [{ path: '' }] })],
    copy('full', 0, { files: [file], songs: [song] }),
  ],
])('of a film’s copies %s', (_what, own, copies, expected) => {
  expect(mergeFlowSnapshots(own, copies)).toEqual(expected);
});

test('a film with a review opens on its board, finished once it has a round', () => {
  // An empty review is enough: its presence counts, not its content.
  const review: Review = {};
  // Without a round the film still runs, and the mark of the other job j0 is cleared. With one
  // round it is done and marked with its own job j1.
  expect(
    mergeFlowSnapshots(copy('', 0, { review, initialRoundPreparedJobId: 'j0' })),
  ).toMatchObject({ generateState: 'running', stepIndex: 4, initialRoundPreparedJobId: null });
  expect(mergeFlowSnapshots(copy('', 1, { review }))).toMatchObject({
    generateState: 'done',
    stepIndex: 4,
    initialRoundPreparedJobId: 'j1',
  });
  // With neither a job nor a review nothing is left to wait for, so the stored 'running' falls
  // back to idle.
  expect(mergeFlowSnapshots({ generateState: 'running' }).generateState).toBe('idle');
});

/**
 * By default a finished job with complete uploads but no addresses, so a test names just the
 * fields its case turns on.
 */
const job = (jobId: string, more: Partial<CloudJob> = {}): CloudJob => ({
  jobId,
  name: '',
  status: 'done',
  createdAt: 1,
  settings: {},
  uploads: [],
  uploadsComplete: true,
  ...more,
});

test.each([
  ['uploading', { progress: 12 }, { status: 'processing', pct: 12 }],
  ['error', {}, { status: 'error', error: 'The cut did not finish' }],
  ['cancelled', {}, { status: 'setup' }],
  ['done', { resultUrl: 'new.mp4' }, { status: 'done', pct: 100 }],
] as const)('a ceremony whose job is %s', (status, more, runState) => {
  // This result has no jobId, so it counts as the job's own and not as an earlier cut to fall back
  // on. That is why the old video goes in all cases but 'done', where the new address replaces it.
  const film: RunRecord = { cloudJobId: 'j1', result: { video: 'old.mp4' } };
  const restored = runStateFromJob(film, job('j1', { status, ...more }));
  expect(restored.runState).toMatchObject(runState);
  expect(restored.result?.video).toBe(status === 'done' ? 'new.mp4' : undefined);
  // A cancelled job is let go of, so that the ceremony can start afresh; the others keep their id.
  expect(restored.cloudJobId).toBe(status === 'cancelled' ? null : 'j1');
});

/**
 * A run in progress without a job id: the state a page leaves behind if it closes before the
 * service has answered.
 */
const LEFT: RunRecord = { runState: { status: 'processing' } };
/**
 * The last good cut belongs to j1. Rows whose film is at j2 thus have a successor under way, and
 * this cut has to outlast its failure or cancelling.
 */
const LAST = { cloud: true, jobId: 'j1', video: 'old.mp4' };
const MADE_FROM = { cameras: [], recorderFiles: [], cameraAudioCamId: 'a', ambienceCam: null };
/**
 * Matches part of the message, so its wording may change as long as it speaks of an interruption.
 */
const INTERRUPTED = {
  runState: { status: 'error', error: expect.stringContaining('interrupted') },
};

// A row holds the film as stored, the job as the service reports it (null if there is none) and
// the fields expected back. In 'while it was cut anew' the result is of j1 and the job is j2, so
// LAST stays while the state moves to processing at 30.
test.each<[string, RunRecord, CloudJob | null, object]>([
  ['before its job was known', LEFT, null, INTERRUPTED],
  [
    'while its footage went up',
    { ...LEFT, cloudJobId: 'j1' },
    job('j1', { status: 'cancelled', uploadsComplete: false }),
    INTERRUPTED,
  ],
  [
    'a moment ago while its footage went up',
    { ...LEFT, cloudJobId: 'j1' },
    job('j1', { status: 'awaiting_upload', uploadsComplete: false }),
    { ...INTERRUPTED, cloudJobId: null },
  ],
  [
    'while its footage went up for another cut',
    { ...LEFT, cloudJobId: 'j2', result: LAST },
    job('j2', { status: 'cancelled', uploadsComplete: false }),
    { ...INTERRUPTED, cloudJobId: null, result: LAST },
  ],
  [
    'before the job of another cut was known',
    { ...LEFT, result: LAST },
    null,
    { ...INTERRUPTED, result: LAST },
  ],
  [
    'while it was cut anew',
    { ...LEFT, cloudJobId: 'j2', result: LAST },
    job('j2', { status: 'processing', progress: 30 }),
    { result: LAST, runState: { status: 'processing', pct: 30 } },
  ],
  [
    'while it was cut anew, which failed',
    { ...LEFT, cloudJobId: 'j2', result: LAST },
    job('j2', { status: 'error', errorMessage: 'No sound' }),
    { result: LAST, runState: { status: 'error', error: 'No sound' } },
  ],
  [
    'after another cut had failed',
    { result: LAST, runState: { status: 'error', error: 'No sound' } },
    null,
    { result: LAST, runState: { status: 'error', error: 'No sound' } },
  ],
  [
    'after another cut was cancelled',
    { cloudJobId: 'j2', result: LAST, runState: { status: 'setup' } },
    job('j2', { status: 'cancelled' }),
    { cloudJobId: 'j1', result: LAST, runState: { status: 'done' } },
  ],
  [
    'while other cameras were chosen for it',
    { cloudJobId: 'j1', result: LAST, runState: { status: 'setup' } },
    job('j1'),
    { result: LAST, runState: { status: 'setup' } },
  ],
  [
    'while other cameras were chosen after a cut in vain',
    { cloudJobId: null, result: LAST, runState: { status: 'setup' } },
    null,
    { result: LAST, runState: { status: 'setup' } },
  ],
  [
    'while it was cut anew, of other files',
    {
      cloudJobId: 'j2',
      hdOutPath: '/old in HD.mp4',
      result: { ...LAST, reviewCount: 3 },
      runState: { status: 'processing', madeFrom: MADE_FROM },
    },
    job('j2', { resultUrl: 'new.mp4' }),
    {
      hdOutPath: null,
      result: { jobId: 'j2', video: 'new.mp4', madeFrom: MADE_FROM },
      runState: { status: 'done' },
    },
  ],
  [
    'while it was cut, with the moments to look at again',
    { ...LEFT, cloudJobId: 'j1' },
    job('j1', { status: 'done', reviewCount: 1, reviewRanges: [{ start: 1, end: 2, reason: '' }] }),
    { result: { reviewCount: 1, reviewRanges: [{ start: 1 }] }, runState: { status: 'done' } },
  ],
])('a ceremony that was left %s', (_case, film, found, restored) => {
  // Compares just the fields that a row names: a row silent about cloudJobId does not check it.
  expect(runStateFromJob(film, found)).toMatchObject(restored);
});

test('the chapter that was asked for opens, else the last one seen, else the one with most', () => {
  // The review of 'board' lies under `intro` and not under `flow`; it has to be found there as
  // well.
  const chapters: FullMovieChapter[] = [
    { id: 'empty' },
    { id: 'files', flow: { files: [file] } },
    { id: 'board', intro: { review: {} } },
  ];
  // The movie is spread last, so a case can replace the chapters too, as the one with an empty
  // list does.
  const opened = (movie: FullMovieState, requested?: string) =>
    chapterToOpen({ chapters, ...movie }, requested);
  // A request wins even for an empty chapter; an id that no chapter has is passed over for the one
  // last viewed.
  expect(opened({ viewedChapterId: 'files' }, 'empty')).toBe('empty');
  expect(opened({ viewedChapterId: 'files' }, 'gone')).toBe('files');
  // With no chapter named, a ceremony that has a job comes before the chapter with a review.
  expect(opened({ cloudJobId: 'j1' })).toBe('ceremony');
  // The review beats the footage, although 'files' stands earlier in the list.
  expect(opened({})).toBe('board');
  expect(opened({ chapters: [] })).toBeUndefined();
});

/**
 * Hands back the promise unawaited, so that a test can also expect it to fail. `asked` fills while
 * the restoring runs and is complete once that has settled.
 */
const reopen = (
  chapters: FullMovieChapter[],
  more: Partial<Parameters<typeof restoreSavedProject>[0]> = {},
) => {
  const asked: string[] = [];
  const restored = restoreSavedProject({
    saved: { chapters },
    projectId: 'm1',
    getJob: async (jobId) => {
      asked.push(jobId);
      if (jobId === 'failed') return job(jobId, { status: 'error' });
      return job(jobId, { selectedClipsUrl: `review of ${jobId}` });
    },
    // Returns the address itself as the review's schema: 'review of j2' proves that the review
    // came through job j2.
    fetchJson: async (url) => ({ ok: true, data: { schema: url } }),
    ...more,
  });
  return { restored, asked };
};

test('an earlier film never takes the place of a chapter’s own; one that was lost takes what there is', async () => {
  const own = copy('', 3, { review: { schema: 'own' }, files: [file], songs: [song] });
  const setUp = { files: [file], songs: [song] };
  // Three chapters: one with a finished film, one with just footage and songs, and one with
  // nothing at all.
  const chapters = [own, setUp, {}].map((flow, place) => ({ id: `c${place}`, flow }));
  const jobs = chapters.map(async ({ id }, place) => {
    // The same job j2 is requested for a different chapter in each run. It is taken up by the
    // empty one alone; footage without a film is already enough to refuse it.
    const { restored } = reopen(chapters, { requestedJob: { jobId: 'j2' }, chapterId: id });
    const { cloudJobId, review } = (await restored).chapters?.[place]?.flow ?? {};
    return [cloudJobId, review?.schema];
  });
  expect(await Promise.all(jobs)).toEqual([
    ['j1', 'own'],
    [undefined, undefined],
    ['j2', 'review of j2'],
  ]);
});

test('each job is asked for once; what failed is still to be told, as what is gone is', async () => {
  // The chapter's flow and its Multicam run name the same job, which must lead to a single
  // request.
  const multicam = { cloudJobId: 'j3' };
  const { restored, asked } = reopen(
    [
      { id: 'a', flow: { cloudJobId: 'j3' }, multicam },
      { id: 'b', flow: { cloudJobId: 'failed', files: [file] } },
      { id: 'c', flow: copy('', 2) },
    ],
    { checkFilesExist: async (paths) => paths.map((path) => path === '/1.mp4') },
  );
  const [, failed, rendered] = (await restored).chapters ?? [];
  // Sorted, because the chapters are restored side by side and the order of their requests is not
  // part of the rule.
  expect(asked.sort()).toEqual(['failed', 'j1', 'j3']);
  // A job that ended in error has no edit to fetch, so the film keeps its id and files and the
  // chapter can still tell of the failure.
  expect(failed?.flow).toMatchObject({ cloudJobId: 'failed', files: [file] });
  expect(rendered?.flow?.drafts?.map(({ movieAvailable }) => movieAvailable)).toEqual([
    false,
    true,
  ]);
});

test('a finished edit that cannot be had fails the whole movie', async () => {
  // The job is done and names an edit, but fetching it fails. Opening without it would show a
  // finished film as if it had none, so the error passes through to the caller.
  const { restored } = reopen([{ id: 'a', flow: { cloudJobId: 'j1' } }], {
    fetchJson: async () => ({ ok: false, error: 'HTTP 500' }),
  });
  await expect(restored).rejects.toThrow('Could not load the saved edit');
});

test('a film that went on without its movie opens as its own copy has it', async () => {
  // The saved movie knows neither job nor review, just that the film was running. The job id j1
  // stands in the chapter's own cache, and through it the review is found.
  const left: StoredFlow = { generateState: 'running', files: [file] };
  const chapters: FullMovieChapter[] = [{ id: 'a', flow: left }, { id: 'b' }];
  const readChapterCache = async () => copy('', 0, { ...left, lastFilm: null });
  const { restored } = reopen(chapters, { readChapterCache });
  expect((await restored).chapters?.[0]?.flow).toMatchObject({
    cloudJobId: 'j1',
    review: { schema: 'review of j1' },
  });
});
