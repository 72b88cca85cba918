/*
 * Checks what becomes of the stored working film when a finished or running cloud job is opened
 * from the list. Storage is a map of texts plus a list of projects, and the service answers for
 * one job only, so each test decides who still knows the film: the page, a saved project, a
 * chapter of a full movie, or the service alone. The film is resumed, then the text under the
 * working key, the saved projects and the toasts are compared. Two rules run through the cases: a
 * film opens with the best copy there is, and a project or movie that holds another film keeps it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FilmBoard, StoredFlow } from '../../../common/films/flow.ts';
import type { Review } from '../../../common/films/review.ts';
import type { ProjectRecord } from '../../../common/projects/highlights-project.ts';
import { FLOW_KEY } from '../../../common/projects/storage-keys.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { openMediaPoolPage } from '../../../tests/support/media-pool-page.ts';
import { createFilmKeys } from '../../film/keys.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { getUserId } from '../../service/session.ts';
import { useOpenMovie } from '../shown-movie.ts';
import { resumeJob } from './resume-job.ts';

/**
 * Vitest lifts vi.mock above the imports, so what its factory uses has to be hoisted as well.
 */
const store = vi.hoisted(() => ({
  kept: new Map<string, string>(),
  projects: [] as ProjectRecord[],
  finished: null as ProjectRecord | null,
}));
vi.mock('../../projects/storage/tovix-project-storage.ts', () => {
  // The map may be taken out once because it is only ever cleared. The projects and the finished
  // film are replaced between tests, so they have to be read through store each time.
  const { kept } = store;
  const find = (wanted?: string) => store.projects.find(({ id }) => id === wanted) ?? null;
  // List entries carry the job id beside the project id, without the flow. A project whose flow
  // names no project goes by its own id.
  const list = () =>
    store.projects.map(({ id, flow }) => ({
      ...{ id, projectId: flow.projectId ?? id, cloudJobId: flow.cloudJobId ?? null },
    }));
  return {
    tovixProjectStorage: {
      available: true,
      getItem: (key: string) => kept.get(key) ?? null,
      readItem: async (key: string) => kept.get(key) ?? null,
      setItem: (key: string, value: string) => void kept.set(key, value),
      removeItem: (key: string) => void kept.delete(key),
      loadProject: find,
      request: async ({
        op,
        id,
        project,
      }: {
        op: string;
        id?: string;
        project?: ProjectRecord;
      }) => {
        // A project that is sent along is added at the end and does not replace one with the same
        // id. Tests can thus see the original and the new one side by side.
        if (project) store.projects.push(project);
        // Answers with the film as it was when its job finished, or null when nobody knows that
        // any more.
        if (op === 'finished-film') return store.finished;
        return op === 'list' ? list() : find(id);
      },
    },
  };
});

// The projects are not emptied here: resume and the chapter test each set their own before they
// open anything.
beforeEach(() => {
  store.kept.clear();
  store.finished = null;
  useToastList.setState([], true);
});
afterEach(() => vi.unstubAllGlobals());

/**
 * Asked for at each use, so the key is that of the user who is signed in at that moment.
 */
const workingKey = () => createFilmKeys(tovixProjectStorage, getUserId).userScopedKey(FLOW_KEY);
/**
 * The tests rest on three of its values: job_newest01 gives a film without a project of its own
 * the id proj_newest01, proj_1 is the project it was made from, and the tags know a.mp4 alone.
 */
const job: CloudJob = {
  jobId: 'job_newest01',
  name: 'Maya & Tom',
  status: 'done',
  createdAt: 1,
  settings: {
    mode: 'veloran',
    clientProjectId: 'proj_1',
    veloranSections: [{ id: 'party' }],
    songFilename: 'a.mp3',
    weddingDate: '2026-06-20',
    sourceTags: { 'a.mp4': 'party' },
  },
  uploads: [],
  uploadsComplete: true,
  selectedClipsUrl: 'review',
};
const review: Review = {
  schema: 'new',
  song_contract: { slots: [], content_sections: [{ id: 'party', color: '#abc' }] },
};
/**
 * Differs from the service's review by its schema, so a result tells which of the two it was made
 * with.
 */
const oldReview: Review = { schema: 'old' };
const files = [{ path: '/a.mp4', name: 'a.mp4' }];
const songs = [{ path: '/a.mp3', name: 'a' }];

interface Case {
  /** The film that was worked on before the page was loaded anew, with another product on screen. */
  flow?: StoredFlow;
  /**
   * Saved projects, in the order in which they are searched.
   */
  projects?: ProjectRecord[];
  /**
   * What the service says differently of the job now; resumeJob itself is handed the plain job, as
   * an older list would have it.
   */
  fresh?: Partial<CloudJob>;
  /**
   * The reply to the fetching of the review; without it the review above arrives.
   */
  answer?: { ok: true; data: unknown } | { ok: false; error: string };
}

/** The film that the flow begins with then. */
const resume = async ({ flow, projects = [], fresh, answer }: Case): Promise<StoredFlow | null> => {
  const page = openCloudPage({ fetchJson: async () => answer ?? { ok: true, data: review } });
  // Other paths get undefined, so only the asked job is known to the service.
  page.answers = ({ path }) => (path === `/jobs/${job.jobId}` ? { ...job, ...fresh } : undefined);
  store.projects = projects;
  // Has to be stored before resumeJob runs, as it is the film that is found there.
  if (flow) store.kept.set(workingKey(), JSON.stringify(flow));
  await resumeJob(job);
  // Null when nothing was stored, which differs from a stored film without content.
  return JSON.parse(store.kept.get(workingKey()) ?? 'null');
};

const told = () => useToastList.getState().map(({ message }) => message);

test('on a computer that knows nothing of it a film opens from the service alone', async () => {
  // Everything here comes from the job's settings and the review: the song has its name but an
  // empty path, since its file is not on this computer, and the party section gets its colour from
  // the review.
  expect(await resume({})).toMatchObject({
    projectId: 'proj_newest01',
    weddingDate: '2026-06-20',
    songs: [{ name: 'a.mp3', path: '' }],
    sections: [{ id: 'party', color: '#abc' }],
    review,
    cloudJobId: job.jobId,
    initialRoundPreparedJobId: job.jobId,
  });
  expect(told()).toEqual([expect.stringContaining('restored from the cloud')]);
});

test.each([
  ['as it was finished', true],
  ['without a song where nobody knows that any more', false],
])('another film of a project opens %s, and the project keeps its own', async (_how, isKnown) => {
  // The project has moved on to job_before, with edits and footage of its own. Opening the older
  // job must not write over it.
  const saved: StoredFlow = {
    projectId: 'proj_1',
    cloudJobId: 'job_before',
    review: oldReview,
    drafts: [{ round: 1 }],
    // The page was left while one was rendered.
    roundAsked: 'round_2',
    boardEdits: { order: ['a'] },
    files: ['a.mp4', 'b.mp4'].map((name) => ({ path: `/${name}`, name, tag: 'ceremony' })),
    songs,
  };
  const project = { id: 'proj_1', name: 'Maya', renamed: true, flow: saved };
  // Songs and files differ from those of the project, so the result shows that they came from the
  // finished film and not from what the project holds today.
  const then: StoredFlow = {
    ...{ cloudJobId: job.jobId, review: { tovix_edit: {} }, drafts: [{ round: 1 }] },
    ...{ songs: [{ path: '/then.mp3' }], files: [{ path: '/then.mp4', name: 'then.mp4' }] },
  };
  if (isKnown) store.finished = { id: 'proj_1', flow: then };
  const own = { projectId: 'proj_newest01', cloudJobId: job.jobId, stepIndex: 4 };
  // Unknown, the film borrows the project's files but not its song, which may be another one by
  // now. Tags follow the job: a.mp4 turns from ceremony to party, and b.mp4, which the job does
  // not list, ends with null.
  expect(await resume({ projects: [project] })).toMatchObject({
    ...own,
    ...(isKnown
      ? then
      : {
          ...{ review, songs: [{ name: 'a.mp3', path: '' }] },
          // In the sections that the job was sent with.
          files: [{ tag: 'party' }, { tag: null }],
        }),
  });
  expect(told()).toEqual(isKnown ? [] : [expect.stringContaining('which song this film had')]);
  const called = { name: 'Maya', renamed: true, weddingId: 'proj_1' };
  // Index 1 is the project that was added for this film. It takes over the name and points to
  // proj_1 as its wedding, while index 0 is still the original.
  expect(store.projects[1]).toMatchObject({ id: 'proj_newest01', ...called });
});

// The job names proj_1 as its source, but that project holds a later film by now. Going by the
// source first would show the wrong review.
test('the project that holds the job’s film counts before the one it was made from', async () => {
  const own = { projectId: 'proj_2', cloudJobId: job.jobId, review, songs, stepIndex: 0 };
  const projects = [
    { id: 'proj_1', flow: { cloudJobId: 'job_later', review: oldReview } },
    { id: 'proj_2', flow: own },
  ];
  expect(await resume({ projects })).toEqual({ ...own, stepIndex: 4 });
});

// Both copies belong to the same job. The one on the page has a song without a path and no files,
// so the saved copy wins, with its drafts.
test('a film that came from the cloud takes over what it was saved with', async () => {
  const flow = { cloudJobId: job.jobId, review, songs: [{ path: '' }] };
  const saved = { cloudJobId: job.jobId, review, files, songs, drafts: [{ round: 1 }] };
  const resumed = await resume({ flow, projects: [{ id: 'proj_1', flow: saved }] });
  expect(resumed).toEqual({ ...saved, stepIndex: 4 });
});

// An unfinished job can be opened here because the page already holds its film; only the step
// changes, to the one where it is seen.
test('a film that is on its way from here goes on, and is seen', async () => {
  const flow = { cloudJobId: job.jobId, files };
  const fresh = { status: 'processing' } as const;
  expect(await resume({ flow, fresh })).toEqual({ ...flow, stepIndex: 4 });
});

test.each<[string, Case, string]>([
  [
    'whose service does not answer',
    { answer: { ok: false, error: 'HTTP 500' } },
    'reach the cloud',
  ],
  ['that is not finished and not here', { fresh: { status: 'processing' } }, 'No local copy'],
])('a film %s changes nothing that is stored', async (_what, given, message) => {
  // A film of another job is being worked on. A failed opening has to leave it exactly so, without
  // even a changed step.
  const flow = { cloudJobId: 'job_other', files };
  expect(await resume({ flow, ...given })).toEqual(flow);
  expect(told()).toEqual([expect.stringContaining(message)]);
});

const outro: StoredFlow = { cloudJobId: 'job_now', review: oldReview, files, songs };
/**
 * The asked job's film as an earlier state of the chapter: the review and a draft, but no files or
 * songs.
 */
const before: StoredFlow = { cloudJobId: job.jobId, review, drafts: [{ round: 1 }] };

// The rows go from the nearest copy to none: the chapter's present film, the film it may return
// to, a project of its own, and nobody. Only the first two open inside the movie.
test.each<[string, StoredFlow, ProjectRecord[], string | null]>([
  ['that it has opens there', { ...outro, cloudJobId: job.jobId }, [], null],
  ['that may come back to it opens there', { ...outro, lastFilm: before as FilmBoard }, [], null],
  ['that it had opens as its own project', outro, [{ id: 'proj_1', flow: before }], null],
  ['that nobody has kept opens without a song', outro, [], 'which song this film had'],
])(
  'a film of a chapter %s, and the movie keeps its own',
  async (_which, flow, projects, notice) => {
    const page = openMediaPoolPage({
      loadProject: async (id) => page.disk.get(id) ?? null,
      fetchJson: async () => ({ ok: true, data: review }),
    });
    const fullMovieChapter = { id: 'closing', name: 'Outro', parentProjectId: 'movie' };
    const asked = { ...job, settings: { ...job.settings, fullMovieChapter } };
    page.answers = ({ path }) => (path === `/jobs/${job.jobId}` ? asked : undefined);
    page.disk.set('movie', {
      ...{ type: 'zaze', name: 'Maya & Tom' },
      zaze: { chapters: [{ id: 'closing', name: 'Outro', flow }] },
    });
    const movieBefore = JSON.stringify(page.disk.get('movie'));
    // Copied, because saving adds to this list and would otherwise change the row of the table.
    store.projects = [...projects];
    useOpenMovie.setState(useOpenMovie.getInitialState());
    await resumeJob(asked);

    const { initial } = useOpenMovie.getState();
    // Told from the row itself: no separate project holds the film, and no notice about a missing
    // song is expected.
    const isInMovie = projects.length === 0 && notice === null;
    // In the second row the chapter still shows job_now, although the asked job is its earlier
    // film. For a film that opens on its own no movie is put up, so there are no chapters at all.
    expect(initial?.chapters?.map((chapter) => chapter.flow?.cloudJobId)).toEqual(
      isInMovie ? [flow.cloudJobId] : undefined,
    );
    const shown = JSON.parse(store.kept.get(workingKey()) ?? 'null');
    // The working film belongs to the highlights; a film that opens within its movie must leave it
    // empty.
    expect(shown?.cloudJobId).toBe(isInMovie ? undefined : job.jobId);
    // Compared as text, so even a small change to the movie on the disk would be noticed.
    expect(JSON.stringify(page.disk.get('movie'))).toBe(movieBefore);
    expect(told()).toEqual(notice ? [expect.stringContaining(notice)] : []);
    if (!notice) return;
    // Only the last row comes this far. The film becomes a project named after the movie and its
    // chapter, tied to the movie by weddingId, with the chapter's file under the job's own tag and
    // a song that has no path.
    expect(store.projects).toMatchObject([
      { name: 'Maya & Tom · Earlier Outro', weddingId: 'movie' },
    ]);
    expect(shown).toMatchObject({
      songs: [{ path: '' }],
      files: [{ path: '/a.mp4', tag: 'party' }],
    });
  },
);
