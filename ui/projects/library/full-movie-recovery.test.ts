/*
 * Checks how full movies and their chapters are put together again from cloud jobs and stored
 * flows. A small set of jobs, all of one parent movie, serves both the rebuilding of a lost movie
 * and the attaching of jobs to saved chapters. The last test uses a storage stub to show when
 * stored chapter flows are read at all.
 */
import { expect, test } from 'vitest';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import {
  attachChapterJobs,
  type ChapterJob,
  recoverFullMovieProjects,
  storedChapterFlows,
} from './full-movie-recovery.ts';

/**
 * The client project id is derived from the job id, so job_3 belongs to client_job_3. Fields in
 * more come last and extend or replace the settings.
 */
const job = (
  jobId: string,
  chapter: string,
  createdAt: number | string,
  more = {},
): ChapterJob => ({
  jobId,
  createdAt,
  settings: {
    fullMovieChapter: { id: chapter, name: chapter, parentProjectId: 'movie' },
    clientProjectId: `client_${jobId}`,
    ...more,
  },
});
/**
 * Listed newest first, and with one time as text that equals 10 milliseconds, so the results
 * depend on real sorting by time.
 */
const jobs = [
  job('job_3', 'opening', 30),
  job('job_2', 'ceremony', 20, { mode: 'zaze' }),
  job('job_1', 'opening', '1970-01-01T00:00:00.010Z', { weddingDate: '2024-06-01' }),
];

// By age the jobs run job_1, job_2, job_3. The movie takes its date from job_1, while opening
// keeps its first place in the chapter order but gets its flow from job_3.
test('a lost full movie is rebuilt: the oldest job dates it, the newest wins a chapter', () => {
  expect(recoverFullMovieProjects([null, { id: 'other' }], jobs)).toEqual([
    {
      id: 'movie',
      type: 'zaze',
      recovery: true,
      name: '01.06.2024 — Full movie',
      createdAt: '1970-01-01T00:00:00.010Z',
      weddingDate: '2024-06-01',
      zaze: {
        chapters: [
          {
            id: 'opening',
            name: 'opening',
            engine: null,
            flow: { projectId: 'client_job_3', cloudJobId: 'job_3' },
          },
          { id: 'ceremony', name: 'ceremony', engine: 'zaze' },
        ],
      },
    },
  ]);
  // A movie that is still in the list is not rebuilt, even though three jobs name it.
  expect(recoverFullMovieProjects([{ id: 'movie' }], jobs)).toEqual([]);
});

const files = [{ path: '/a.mp4', name: 'a' }];
const songs = [{ path: '/s.mp3' }];

// Each row holds the chapter's own flow, the stored flows and the completed flow. In the first,
// both stored flows have files but the second has songs too, so it becomes the base and also
// brings crossfade; the chapter's stepIndex is kept.
test.each<[string, StoredFlow, StoredFlow[], StoredFlow]>([
  [
    'its own files without paths give way to those of the same job',
    { cloudJobId: 'job_1', files: [{ path: '', name: 'a' }], stepIndex: 2 },
    [
      { cloudJobId: 'job_1', files },
      { cloudJobId: 'job_1', files, songs, crossfade: 1 },
    ],
    { cloudJobId: 'job_1', files, songs, crossfade: 1, stepIndex: 2 },
  ],
  [
    'a flow of its client project counts while it names no job',
    {},
    [
      { cloudJobId: 'other', files },
      { projectId: 'client_job_3', files },
    ],
    { projectId: 'client_job_3', cloudJobId: 'job_3', files },
  ],
  ['nothing stored', { files }, [], { files, cloudJobId: 'job_3' }],
])('a montage chapter: %s', (_case, flow, stored, expected) => {
  const saved = { chapters: [{ id: 'opening', flow }] };
  const { chapters, cloudJobId } = attachChapterJobs(
    saved,
    jobs,
    stored.map((flow) => ({ flow })),
  );
  expect(chapters?.[0]?.flow).toEqual(expected);
  // The saved movie knows opening alone; ceremony is added because a job names it.
  expect(chapters?.map(({ id }) => id)).toEqual(['opening', 'ceremony']);
  // The movie's own job comes from the zaze chapter, ceremony, not from the newest job of all.
  expect(cloudJobId).toBe('job_2');
});

test('chapters of other kinds take their job where they keep it', () => {
  // A job id inside result does not count as the chapter's cloud job, so party gets job_5 beside
  // job_9. The live chapter has a job but stays as it is, and none has no job.
  const chapters: FullMovieChapter[] = [
    { id: 'party', engine: 'party', multicam: { result: { jobId: 'job_9' } } },
    { id: 'toasts', engine: 'live' },
    { id: 'none', flow: {} },
  ];
  const own = [job('job_5', 'party', 1), job('job_6', 'toasts', 1)];
  expect(attachChapterJobs({ chapters }, own, []).chapters).toEqual([
    { id: 'party', engine: 'party', multicam: { result: { jobId: 'job_9' }, cloudJobId: 'job_5' } },
    chapters[1],
    chapters[2],
  ]);
});

test('stored chapters are read only when a cloud job asks for them', async () => {
  // The second value cannot be parsed and the third key belongs to no chapter, so one flow is left
  // to find.
  const stored: Record<string, string> = {
    'tovix.veloran.flow.v2.chapter.a': '{"projectId":"a"}',
    'tovix.veloran.flow.v2.chapter.b': '{',
    'tovix.veloran.flow.v2': '{"projectId":"c"}',
  };
  const storage = {
    keys: () => Object.keys(stored),
    readItem: async (key: string) => stored[key] ?? null,
  };
  const found = [{ flow: { projectId: 'a' } }];
  // Without a context everything is read. A context that names no cloud job gives an empty list,
  // and a job on a multicam chapter is enough to read again.
  expect(await storedChapterFlows(storage)).toEqual(found);
  expect(await storedChapterFlows(storage, { saved: { chapters: [{ id: 'x' }] } })).toEqual([]);
  const chapters = [{ id: 'x', multicam: { cloudJobId: 'job_1' } }];
  expect(await storedChapterFlows(storage, { saved: { chapters } })).toEqual(found);
});
