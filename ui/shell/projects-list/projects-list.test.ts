/*
 * Checks how saved projects and cloud jobs become the rows of the list, and what those rows say.
 * Small builders make jobs and movies with just the fields that a case needs, and two tables run
 * them through the row building and the movie summary. Single tests then cover chapter names,
 * product kinds, upload texts, the order by time and the file aliases of multicam jobs.
 */
import { expect, test } from 'vitest';
import type { FullMovieProject } from '../../../common/projects/full-movie-project.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { StoredChapter } from '../../../common/projects/stored-movie.ts';
import { multicamAliasMap } from '../../projects/jobs/clip-aliases.ts';
import { chapterOfFullMovie, isVeloranJob, jobProductKind } from '../../projects/jobs/job-kinds.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { cloudJobStatusText } from './job-status.ts';
import { fullMovieStatusSummary } from './movie-status.ts';
import { buildProjectRows, mergeProjectRowsByTime } from './rows.ts';

/**
 * A finished, fully uploaded job unless `more` says otherwise; its name equals its id, so the
 * order test can tell cloud rows apart by name.
 */
const job = (jobId: string, more: Partial<CloudJob> = {}): CloudJob => ({
  jobId,
  name: jobId,
  status: 'done',
  createdAt: 1,
  settings: {},
  uploads: [],
  uploadsComplete: true,
  ...more,
});

/**
 * Settings with which a job names its parent and chapter outright, to be spread into the overrides
 * of `job`.
 */
const chapterOf = (parentProjectId: string, id = 'opening', name = 'Intro') => ({
  settings: { fullMovieChapter: { id, name, parentProjectId } },
});

/**
 * Chapters get the ids c0, c1 and so on by their place, unless they bring their own; jobs in the
 * cases below refer to these.
 */
const movie = (id: string, ...chapters: Partial<StoredChapter>[]): FullMovieProject => ({
  id,
  type: 'zaze',
  zaze: { chapters: chapters.map((chapter, place) => ({ id: `c${place}`, ...chapter })) },
});

/**
 * Flattens the rows into strings that a failing case shows at a glance. A movie with two jobs
 * reads 'm1:j1,j2' and one without jobs 'm1:', so movies that got nothing are checked too.
 */
const idsOf = ({ cloudRows, localRows, movieJobs }: ReturnType<typeof buildProjectRows>) => ({
  cloud: cloudRows.map(({ jobId }) => jobId).join(),
  local: localRows.map(({ id }) => id).join(),
  movies: [...movieJobs].map(([id, jobs]) => `${id}:${jobs.map(({ jobId }) => jobId)}`).join(' '),
});

/**
 * A montage that tells of job j1 and has a file of its own. The file matters: without it, a movie
 * whose only chapter came from another movie's job would be dropped as an empty shell.
 */
const filled = { cloudJobId: 'j1', files: [{ path: '/a', name: 'a' }] };

// Each case gives the saved projects, the jobs and the expected rows. A parent named by the job
// decides first; only without one do claims by job id and then by project id count, and a claim
// holds only if a single movie makes it.
test.each<[string, LegacyProject[], CloudJob[], ReturnType<typeof idsOf>]>([
  [
    'a movie that only its job knows is rebuilt',
    [],
    [job('j1', chapterOf('m1'))],
    { cloud: '', local: 'm1', movies: 'm1:j1' },
  ],
  [
    'one claim attaches a job, by its id or by its project',
    [movie('m1', { flow: filled }, { flow: { projectId: 'p2' } })],
    [job('j1'), job('j2', { settings: { clientProjectId: 'p2' } })],
    { cloud: '', local: 'm1', movies: 'm1:j1,j2' },
  ],
  [
    'a job that two movies claim stays by itself',
    [movie('m1', { flow: filled }), movie('m2', { flow: filled })],
    [job('j1')],
    { cloud: 'j1', local: 'm1,m2', movies: 'm1: m2:' },
  ],
  [
    'a named parent that is no full movie outweighs a claim',
    [{ id: 'p1' }, movie('m1', { flow: filled })],
    [job('j1', chapterOf('p1'))],
    { cloud: 'j1', local: 'p1,m1', movies: 'm1:' },
  ],
  [
    'a cloud row stands for its media-pool project, not for a full movie',
    [
      { id: 'p1', cloudJobId: 'j1' },
      { ...movie('m1'), cloudJobId: 'j2' },
    ],
    [job('j1'), job('j2')],
    { cloud: 'j1', local: 'm1', movies: 'm1:j2' },
  ],
  [
    'a movie of nothing but another’s chapters is left out',
    [movie('m1', { flow: { cloudJobId: 'j1' } }), movie('m2', { flow: filled })],
    [job('j1', chapterOf('m2'))],
    { cloud: '', local: 'm2', movies: 'm1: m2:j1' },
  ],
])('%s', (_what, projects, jobs, expected) => {
  expect(idsOf(buildProjectRows(projects, jobs))).toEqual(expected);
});

/**
 * No case lists a job 'x', so the status has to come from the saved run state.
 */
const running = (status: string) => ({
  live: { cameras: [], cloudJobId: 'x', runState: { status } },
});

// The expected text comes first because it also fills the test's title. Cases without jobs show
// what the project knows by itself; the others show when a job overrules it.
test.each<[string, FullMovieProject, CloudJob[]]>([
  ['Draft', movie('m1', { flow: {} }), []],
  ['1 chapter · Ready', movie('m1', { flow: { ...filled, review: {} } }), []],
  [
    '2 chapters · Processing',
    movie(
      'm1',
      { engine: 'party', ...running('error') },
      { engine: 'party', ...running('uploading') },
    ),
    [],
  ],
  [
    '2 chapters · Needs attention',
    movie(
      'm1',
      { engine: 'party', ...running('error') },
      { engine: 'party', ...running('cancelled') },
    ),
    [],
  ],
  [
    // The newest job of a chapter counts, whatever their order.
    '1 chapter · Ready',
    movie('m1', { flow: filled }),
    [
      job('j3', { createdAt: '2026-01-03', ...chapterOf('m1', 'c0') }),
      job('j2', { createdAt: '2026-01-02', status: 'error', ...chapterOf('m1', 'c0') }),
    ],
  ],
  [
    // One chapter was removed, the other was begun anew: their jobs say nothing any more.
    '1 chapter · Draft',
    movie('m1', { flow: { files: filled.files } }),
    [
      job('j3', { status: 'error', ...chapterOf('m1', 'gone') }),
      job('j2', { ...chapterOf('m1', 'c0') }),
    ],
  ],
  [
    '1 chapter · Ready',
    { ...movie('m1', { engine: 'zaze' }), recovery: true },
    [job('j1', chapterOf('m1', 'c0'))],
  ],
])('a full movie says "%s"', (text, project, jobs) => {
  // Only the text is compared, as it already holds both the count and the label.
  expect(fullMovieStatusSummary(project, jobs).text).toBe(text);
});

test('chapters of the first versions are known by their names', () => {
  // The settings are empty here, so the name is all there is to go by.
  const named = (name: string) => chapterOfFullMovie(job('j1', { name }), []);
  expect(named('12.06.2025 · Outro · Veloran')).toEqual({ id: 'closing', name: 'Outro' });
  // Neither the spaces around the dot nor the capital letter are needed, and the answer has the
  // name in its usual spelling.
  expect(named('12.06.2025·intro')).toEqual({ id: 'opening', name: 'Intro' });
  expect(named('Party · Outro')).toBeNull();
});

test('a reel is a reel wherever its film lies', () => {
  const resultUrl = 'http://localhost/zaze_cut.mp4';
  // The file name alone would make this a full movie, as the last line of the test shows; the mode
  // in the settings has to win.
  const reel = job('j1', { resultUrl, settings: { mode: 'reel', clientProjectId: 'reel-1' } });
  expect([jobProductKind(reel, []), isVeloranJob(reel)]).toEqual(['reels', false]);
  expect(jobProductKind(job('j1', { resultUrl }), [])).toBe('full-movie');
});

test('unfinished uploads show in every state but the last ones', () => {
  const text = (status: CloudJob['status']) =>
    cloudJobStatusText({ status, uploadsComplete: false });
  // 'queued' is under way and gives way to the upload text; 'done' is not. The empty status is
  // outside the type, hence the cast, and falls back to 'Unknown'.
  expect([text('queued'), text('done'), text('' as never)]).toEqual([
    'Uploading…',
    'Ready',
    'Unknown',
  ]);
});

test('the newest rows come first, local ones before cloud ones of the same time', () => {
  // Months count from 0 in Date.UTC, so 'same' falls on the very millisecond of 'local', 2 January
  // 2026. 'none' has no time at all and has to sink to the end.
  const rows = mergeProjectRowsByTime(
    [{ id: 'none' }, { id: 'local', createdAt: '2026-01-02T00:00:00Z' }],
    [
      job('same', { createdAt: Date.UTC(2026, 0, 2) }),
      job('new', { createdAt: Date.UTC(2026, 0, 3) }),
    ],
  );
  // Local projects have no name here, so their id stands in; cloud jobs answer with their name.
  expect(rows.map(({ project }) => project.name ?? (project as LegacyProject).id)).toEqual([
    'new',
    'local',
    'same',
    'none',
  ]);
});

test('cloud names lead back to the files of cameras and recorder', () => {
  // Cameras and files count from 1 in an alias, so the first file of the second camera is c2-f1.
  // Characters such as spaces and brackets turn into underscores, a run of them into one: 'my clip
  // (1)' becomes 'my_clip_1_'.
  expect(
    multicamAliasMap([{ files: ['/a/my clip (1).MOV'] }, { files: ['/b.mp4'] }], '/r.wav'),
  ).toEqual({
    'zaze-c1-f1-my_clip_1_.MOV': '/a/my clip (1).MOV',
    'zaze-c2-f1-b.mp4': '/b.mp4',
    'zaze-recorder-r.wav': '/r.wav',
  });
});
