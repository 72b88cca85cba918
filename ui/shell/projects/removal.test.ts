/*
 * Drives removeWedding from end to end and checks what is left afterwards, what the user was asked
 * and what the toasts said. Projects live in two in-memory places, the films map and page.disk,
 * while the jobs array plays the service's list. A test fills these, calls remove() or
 * removeUnasked(), then reads left() and told(). These places are shared by the whole module, so
 * beforeEach has to empty them, and setup belongs inside a test or a row's function, never beside
 * the table.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { ProjectRecord } from '../../../common/projects/highlights-project.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { MediaPoolProject } from '../../../common/projects/media-pool-project.ts';
import { type MediaPoolPage, openMediaPoolPage } from '../../../tests/support/media-pool-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { refreshJobs, refreshProjects } from '../../projects/jobs/projects-and-jobs.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { getUserId, useSession } from '../../service/session.ts';
import type { Highlights } from '../../veloran/flow/highlights.ts';
import { useOpenFilm } from '../open-film.ts';
import { useQuestion } from '../question.tsx';
import { type Doomed, removeWedding } from './removal.ts';

/**
 * vi.mock is lifted above the ordinary constants of the module, so the maps that its factory uses
 * have to be created through vi.hoisted to exist by then.
 */
const { films, finished, beside } = vi.hoisted(() => ({
  films: new Map<string, ProjectRecord>(),
  /** Keys of what is kept beside films. */
  beside: new Set<string>(),
  finished: new Map<string, ProjectRecord>(),
}));

vi.mock('../../projects/storage/tovix-project-storage.ts', () => ({
  tovixProjectStorage: {
    available: true,
    // listFilms is a const declared further down. The arrow function puts off reading it until a
    // call; naming it here directly could touch it before it is initialised.
    listProjects: () => listFilms(),
    // Three answers: a finished film is looked up by its job, 'list' gives the short rows, and any
    // other op, such as the 'load' that removal uses, gives the whole record or null.
    request: async ({ op, id, jobId }: { op: string; id: string; jobId?: string }) => {
      if (op === 'finished-film') return finished.get(jobId ?? '') ?? null;
      return op === 'list' ? listFilms() : (films.get(id) ?? null);
    },
    loadProject: (id: string) => films.get(id) ?? null,
    // A save replaces the whole record under its id, so a caller that saves an old copy loses what
    // was changed in between. The rename test relies on this.
    saveProjects: (saved: ProjectRecord[]) => saved.map((film) => films.set(film.id, film)),
    deleteProject: (id: string) => films.delete(id),
    getItem: () => null,
    removeItem: (key: string) => beside.delete(key),
  },
}));

/**
 * Rows as the storage lists them: without files, songs or drafts. That is why contentsOfFilm has
 * to load the record before it can tell an empty draft or count rounds.
 */
const listFilms = () =>
  [...films.values()].map(({ id, weddingId, flow }) => ({
    ...{ id, weddingId, projectId: id, cloudJobId: flow.cloudJobId ?? null },
    ...{ hasBoard: Boolean(flow.review), firstClip: null, lastMovie: null },
  }));

let page: MediaPoolPage;
let jobs: CloudJob[];
/**
 * 'refuses' still lists jobs but answers each DELETE with 500, so removal gets as far as the
 * deletion. 'away' answers everything with 503, so it should stop before the question.
 */
let service: 'there' | 'refuses' | 'away';

beforeEach(() => {
  films.clear();
  finished.clear();
  jobs = [];
  service = 'there';
  useToastList.setState([], true);
  page = openMediaPoolPage({
    deleteProject: async (id) => page.disk.delete(id),
    hdOutputPath: async () => ({ ok: true, outPath: '/hd.mp4', exists: false, wasMade: false }),
  });
  // Reads jobs and service at the time of each call, so a test can change them midway. A DELETE
  // drops just the job whose path matches, and a later GET of /jobs shows the shorter list.
  page.answers = ({ method, path }) => {
    if (service === 'away') return new Response('{}', { status: 503 });
    if (service === 'refuses' && method === 'DELETE') return new Response('{}', { status: 500 });
    if (method === 'DELETE') jobs = jobs.filter(({ jobId }) => path !== `/jobs/${jobId}`);
    return path === '/jobs' ? jobs : {};
  };
});
afterEach(() => vi.unstubAllGlobals());

const putFilm = (id: string, flow: StoredFlow) => films.set(id, { id, flow });
/**
 * The newest put comes first: putting job_1 and then job_2 lists job_2, job_1. `more` is spread
 * last, so it can override the status or createdAt set here.
 */
const putJob = (jobId: string, settings: CloudJob['settings'], more: Partial<CloudJob> = {}) => {
  const job: CloudJob = {
    ...{ jobId, name: 'The day', status: 'done', createdAt: 1, settings },
    ...{ uploads: [], uploadsComplete: true },
    ...more,
  };
  jobs.unshift(job);
  return job;
};
const clips = [{ path: '/a.mp4', name: 'a.mp4' }];

/** What is asked on the way, and answered. */
const remove = async (doomed: Doomed, isYes = true) => {
  // Both lists are loaded before removal starts, so that it knows the jobs and projects the test
  // has just put. removeUnasked() leaves this step out on purpose.
  await Promise.all([refreshJobs(), refreshProjects()]);
  const asked: string[] = [];
  // Has to be subscribed before removeWedding is called, since that waits for the answer. The
  // store also reports changes that carry no question, which the guard skips.
  const stop = useQuestion.subscribe(({ question }) => {
    if (!question) return;
    asked.push(String(question.message));
    question.answer({ isYes });
  });
  await removeWedding(doomed);
  stop();
  return asked;
};

/**
 * Order counts, as the tests compare with toEqual: films first, then projects on disk, then jobs
 * with the last put in front.
 */
const left = () => [...films.keys(), ...page.disk.keys(), ...jobs.map(({ jobId }) => jobId)];
const told = () => useToastList.getState().map(({ message }) => message);

/** Another couple's, which nothing may touch. */
const putOthers = () => {
  putFilm('other', { files: clips, cloudJobId: 'job_other' });
  putJob('job_other', { clientProjectId: 'other' });
  // Bears the same name as the doomed project, as do the jobs by default, so a removal that went
  // by name would be caught here.
  page.disk.set('other_pool', { name: 'The day', mpClips: clips });
  putJob('job_nobody', {});
};
/**
 * job_nobody stands before job_other because it was put later.
 */
const OTHERS = ['other', 'other_pool', 'job_nobody', 'job_other'];

const project = { name: 'The day', projectId: 'day' };
const cloud = ', including its files on the cloud';

/** Before the lists are asked for again. */
const removeUnasked = async () => {
  // Only says yes and keeps no text; the tests that use it look at what is left.
  const stop = useQuestion.subscribe(({ question }) => question?.answer({ isYes: true }));
  await removeWedding(project);
  stop();
};

// A row holds a title, a setup that returns what is to be removed, and the questions expected. The
// setup is a function because it must run after beforeEach has emptied everything. An empty list
// means that nothing is asked.
test.each<[string, () => Doomed, string[]]>([
  [
    'a film with its rounds and each job that it ever had',
    () => {
      // Two drafts make "2 rounds". The cancelled job_1 is not counted as a film in the question,
      // but it has to be gone all the same.
      putFilm('day', { files: clips, cloudJobId: 'job_2', drafts: [{}, {}] });
      putJob('job_1', { clientProjectId: 'day' }, { status: 'cancelled' });
      putJob('job_2', { clientProjectId: 'day' });
      return project;
    },
    [`"The day" and its 2 rounds will be removed permanently${cloud}.`],
  ],
  [
    'the same from the row of its job',
    () => {
      putFilm('day', { files: clips, cloudJobId: 'job_2', drafts: [{}] });
      putJob('job_1', { clientProjectId: 'day' }, { status: 'cancelled' });
      // Starts from a job instead of a project id. With only a cancelled job beside it, no film is
      // left for the project to go on with, so the whole project goes.
      return { name: 'The day', job: putJob('job_2', { clientProjectId: 'day' }) };
    },
    [`"The day" and its 1 round will be removed permanently${cloud}.`],
  ],
  [
    'a project with the films that have no row of their own then',
    () => {
      putFilm('day', { files: clips, cloudJobId: 'job_2', drafts: [{}] });
      // Done, unlike the cancelled job of the rows above, so here the question counts 2 films.
      putJob('job_1', { clientProjectId: 'day' });
      putJob('job_2', { clientProjectId: 'day' });
      return project;
    },
    [`"The day", its 2 films and its 1 round will be removed permanently${cloud}.`],
  ],
  [
    'a film of another computer',
    () => ({ name: 'The day', job: putJob('job_2', { clientProjectId: 'far' }) }),
    [`"The day" will be removed permanently${cloud}.`],
  ],
  [
    'a full movie with its chapters, which would bring it back',
    () => {
      // parentProjectId ties the job to the movie 'day'; the job has no clientProjectId.
      const fullMovieChapter = { id: 'opening', name: 'Intro', parentProjectId: 'day' };
      putJob('job_1', { mode: 'veloran', fullMovieChapter });
      const chapters = [{ id: 'opening', flow: { cloudJobId: 'job_1', files: clips } }];
      page.disk.set('day', { type: 'zaze', name: 'The day', zaze: { chapters } });
      return project;
    },
    [`"The day" and its 1 chapter will be removed permanently${cloud}.`],
  ],
  [
    'a full movie with the films that its chapters had before',
    () => {
      const fullMovieChapter = { id: 'opening', name: 'Intro', parentProjectId: 'day' };
      for (const jobId of ['job_1', 'job_2']) putJob(jobId, { mode: 'veloran', fullMovieChapter });
      const chapters = [{ id: 'opening', flow: { cloudJobId: 'job_2', files: clips } }];
      page.disk.set('day', { type: 'zaze', name: 'The day', zaze: { chapters } });
      const flow = { cloudJobId: 'job_1', review: {}, files: clips };
      // Set directly because putFilm takes no weddingId, and that is what links this film to the
      // movie. job_1 is its job, while the chapter has moved on to job_2, hence "1 chapter and 1
      // earlier film".
      films.set('before', { id: 'before', weddingId: 'day', flow });
      return project;
    },
    [`"The day", its 1 chapter and 1 earlier film will be removed permanently${cloud}.`],
  ],
  [
    'a full movie that only its jobs know',
    () => {
      // Nothing is on disk, so the bridge's deleteProject gives false. removeProject still counts
      // that as done, because no listed project has the id any more.
      const fullMovieChapter = { id: 'opening', name: 'Intro', parentProjectId: 'day' };
      putJob('job_1', { mode: 'veloran', fullMovieChapter });
      return project;
    },
    [`"The day" will be removed permanently${cloud}.`],
  ],
  [
    'a media-pool project with all its films',
    () => {
      // The keys are job ids. Both jobs have empty settings, so the project's own record is what
      // tells that they belong to it.
      const madeFilms = { job_1: {}, job_2: {} } as unknown as MediaPoolProject['madeFilms'];
      page.disk.set('day', { mpClips: clips, cloudJobId: 'job_2', madeFilms });
      putJob('job_1', {});
      putJob('job_2', {});
      return project;
    },
    [`"The day" and its 2 films will be removed permanently${cloud}.`],
  ],
  [
    'a draft with footage',
    () => {
      // Footage alone makes it worth a question, but without a job the text leaves out the files
      // on the cloud.
      putFilm('day', { files: clips });
      return project;
    },
    ['"The day" will be removed permanently.'],
  ],
  [
    'an empty draft, without a question',
    () => {
      // No files, songs, review or job: contentsOfFilm calls it empty, and with no jobs in the
      // goods removeWedding skips both the question and the closing toast.
      putFilm('day', { files: [] });
      return project;
    },
    [],
  ],
  [
    'an empty movie, without a question',
    () => {
      page.disk.set('day', {
        type: 'zaze',
        zaze: { chapters: [{ id: 'opening' }] },
      } as LegacyProject);
      return project;
    },
    [],
  ],
])('one removal takes %s', async (_what, put, question) => {
  // Put in every row, so each one also proves that the removal stops at its own project.
  putOthers();
  expect(await remove(put())).toEqual(question);
  expect(left()).toEqual(OTHERS);
  expect(told()).toEqual(question.length > 0 ? ['Project removed'] : []);
});

test.each<[string, Partial<CloudJob>, StoredFlow]>([
  ['an earlier film', {}, { cloudJobId: 'job_2' }],
  ['one that is made anew, while it is', { status: 'processing' }, { cloudJobId: 'job_2' }],
  ['a try that failed', { status: 'error' }, {}],
])('the row of %s takes nothing of its project', async (_what, more, flow) => {
  // The project has one round, yet the expected question names none: only job_1 goes, and the
  // project keeps its drafts and job_2.
  putFilm('day', { files: clips, drafts: [{}], ...flow });
  putJob('job_2', { clientProjectId: 'day' });
  const job = putJob('job_1', { clientProjectId: 'day' }, more);
  expect(await remove({ name: 'The day', job })).toEqual([
    `"The day" will be removed permanently${cloud}.`,
  ]);
  expect(left()).toEqual(['day', 'job_2']);
});

const madeFilms = { job_1: {}, job_2: {}, job_3: {} } as unknown as MediaPoolProject['madeFilms'];

test.each<[string, Partial<CloudJob>]>([
  ['is uploading', { status: 'awaiting_upload' }],
  ['was cancelled', { status: 'cancelled' }],
  ['failed', { status: 'error' }],
])('the row of a media-pool film that %s takes nothing of its project', async (_what, more) => {
  // job_1 is listed among the made films but is not the one that the project shows, so only the
  // job may go.
  page.disk.set('day', { mpClips: clips, madeFilms });
  await remove({ name: 'The day', job: putJob('job_1', {}, more) });
  expect(left()).toEqual(['day']);
  // The service had begun with it.
  page.disk.set('day', { mpClips: clips, madeFilms, cloudJobId: 'job_2' });
  if (more.status === 'awaiting_upload') return;
  // Now the doomed job is the very one that the project points to. As it was cancelled or failed,
  // the project stays even so.
  await remove({ name: 'The day', job: putJob('job_2', {}, more) });
  expect(left()).toEqual(['day']);
});

test.each<[string, () => void, () => unknown, string[]]>([
  [
    'a highlights project',
    () => putFilm('day', { files: clips, cloudJobId: 'job_2', review: {}, drafts: [{}, {}] }),
    () => films.get('day')?.flow,
    ['day'],
  ],
  [
    'a media-pool project',
    () => page.disk.set('day', { name: 'The day', mpClips: clips, cloudJobId: 'job_2', madeFilms }),
    () => page.disk.get('day'),
    ['day'],
  ],
  ['a project of another computer', () => {}, () => ({ cloudJobId: 'job_1' }), []],
])('of the films of %s one goes alone, and the newest that stays is shown', async (...row) => {
  const [_what, put, shown, projects] = row;
  put();
  // Has to follow put(), as it looks at the disk. Highlights jobs name their project in their
  // settings; those of a media-pool project are found through madeFilms, and those of another
  // computer have no project here.
  const settings = projects.length > 0 && !page.disk.has('day') ? { clientProjectId: 'day' } : {};
  // Put first and created at 0, so it is the oldest in both respects. Once job_2 is gone, job_1 is
  // the newest that stays.
  putJob('job_3', settings, { createdAt: 0 });
  putJob('job_1', settings);
  const job = putJob('job_2', settings);
  const [question] = await remove({ name: 'The day', job });
  // The rounds are optional because only the highlights row has drafts.
  expect(question).toMatch(/^"The day"( and its 2 rounds)? will be/);
  expect(left()).toEqual([...projects, 'job_1', 'job_3']);
  expect(shown()).toMatchObject({ cloudJobId: 'job_1' });
});

test('an upload that was broken off is no film that a project goes on with', async () => {
  putFilm('day', { files: clips, cloudJobId: 'job_2', review: {}, drafts: [{}] });
  // Its upload never ended and no open film is making it, so isAbandoned holds. goodsNow then
  // takes the whole project instead of passing it on to job_1.
  putJob('job_1', { clientProjectId: 'day' }, { status: 'awaiting_upload' });
  await remove({ name: 'The day', job: putJob('job_2', { clientProjectId: 'day' }) });
  expect(left()).toEqual([]);
});

test('the earlier film that stays has its own songs and clips, not those of the one that goes', async () => {
  const songOf = (name: string) => [{ name, path: `/${name}.mp3` }];
  const taken = [...clips, { path: '/b.mp4', name: 'b.mp4' }];
  putFilm('day', { files: clips, songs: songOf('new'), cloudJobId: 'job_2', review: {} });
  const flow = { files: taken, songs: songOf('old'), cloudJobId: 'job_1', drafts: [{ round: 1 }] };
  // What the storage gives for job_1: two clips and the old song, where the project itself holds
  // one clip and the new song. showNextFilm must prefer this flow to the project's.
  finished.set('job_1', { id: 'day', flow: { ...flow, review: { tovix_edit: {} } } });
  putJob('job_1', { clientProjectId: 'day' });
  await remove({ name: 'The day', job: putJob('job_2', { clientProjectId: 'day' }) });
  // projectId is in neither flow above; showNextFilm writes it in when it saves.
  expect(films.get('day')?.flow).toMatchObject({ ...flow, files: taken, projectId: 'day' });
});

test('a name that a project got while its next film was fetched stays', async () => {
  putFilm('day', { files: clips, cloudJobId: 'job_2', review: {} });
  putJob('job_1', { clientProjectId: 'day' });
  const { answers } = page;
  page.answers = (call) => {
    const film = films.get('day');
    // Renames the project while job_1 is being fetched, which is between the two loads in
    // showNextFilm. Saving the record of the first load would bring the old name back.
    if (call.path === '/jobs/job_1' && film) films.set('day', { ...film, name: 'Maya & Tom' });
    return answers(call);
  };
  await remove({ name: 'The day', job: putJob('job_2', { clientProjectId: 'day' }) });
  expect(films.get('day')).toMatchObject({ name: 'Maya & Tom', flow: { cloudJobId: 'job_1' } });
});

test('a film goes with its speech: an earlier one may have its project later', async () => {
  // Must have the same form as the key that deleting a film removes: the project id, then the user
  // id. The speech of 'other' shows that only the one project's key goes.
  const scriptOf = (id: string) => `tovix.veloran.documentary.script.v1.${id}.${getUserId()}`;
  for (const id of ['day', 'other']) beside.add(scriptOf(id));
  putFilm('day', { files: clips, cloudJobId: 'job_1' });
  putJob('job_1', { clientProjectId: 'day' });
  await remove(project);
  expect([...beside]).toEqual([scriptOf('other')]);
});

test('a film that another one was made anew of goes without those that came of it', async () => {
  // The first film lies beside the third one, which was made of it and took its project.
  const ids = { before: 'proj_first001_before', day: 'proj_first001' };
  putFilm(ids.before, { files: clips, cloudJobId: 'job_first001', drafts: [{}, {}] });
  putFilm(ids.day, { files: clips, cloudJobId: 'job_third003', drafts: [{}, {}] });
  putJob('job_third003', { clientProjectId: ids.day });
  // Its clientProjectId is neither of the two stored ids. The link to the earlier film is that
  // film's cloudJobId, and the project whose id also contains first001 must stay with
  // job_third003.
  const job = putJob('job_first001', { clientProjectId: 'day' });
  await remove({ name: 'The day', job });
  expect(left()).toEqual([ids.day, 'job_third003']);
});

test.each<[string, boolean, typeof service]>([
  ['its user thinks better of it', false, 'there'],
  ['the service refuses', true, 'refuses'],
])('everything stays when %s', async (_why, isYes, answers) => {
  service = answers;
  putFilm('day', { files: clips, cloudJobId: 'job_2', drafts: [{}] });
  putJob('job_1', { clientProjectId: 'day' });
  putJob('job_2', { clientProjectId: 'day' });
  await remove(project, isYes);
  // The film outlives a refusal because removeGoods deletes the jobs first and touches the storage
  // only after that has succeeded.
  expect(left()).toEqual(['day', 'job_2', 'job_1']);
  // One message tells of the refusal; a user who says no is told nothing.
  expect(told()).toHaveLength(isYes ? 1 : 0);
  expect(told()).not.toContain('Project removed');
});

test.each<[string, () => unknown]>([
  ['a film', () => putFilm('day', { files: clips, cloudJobId: 'job_1', drafts: [{}] })],
  [
    'a full movie',
    () => {
      const chapters = [{ id: 'opening', flow: { cloudJobId: 'job_1', files: clips } }];
      page.disk.set('day', { type: 'zaze', name: 'The day', zaze: { chapters } });
    },
  ],
])('%s stays whole while the service that keeps a part of it is away', async (_what, put) => {
  service = 'away';
  put();
  putJob('job_1', { clientProjectId: 'day' });
  // No question either: removeWedding gives up before it asks, since it can't know which jobs
  // belong to the project.
  expect(await remove(project)).toEqual([]);
  expect(left()).toEqual(['day', 'job_1']);
  expect(told()).toEqual([expect.stringMatching('can’t be deleted')]);
  service = 'there';
  // The lists are not refreshed here, so removeWedding itself has to ask the service again and
  // notice that it is back.
  await removeUnasked();
  expect(left()).toEqual([]);
});

test('a full movie that the service keeps is not called after its chapter', async () => {
  const fullMovieChapter = { id: 'opening', name: 'Intro', parentProjectId: 'day' };
  // The job bears the chapter's name. The message has to use the name of the doomed project, which
  // removeWedding hands on with the deletion.
  putJob('job_1', { mode: 'veloran', fullMovieChapter }, { name: '20.06.2026 · Intro' });
  const chapters = [{ id: 'opening', flow: { cloudJobId: 'job_1', files: clips } }];
  page.disk.set('day', { type: 'zaze', name: 'The day', zaze: { chapters } });
  service = 'refuses';
  await remove(project);
  expect(told()).toEqual([expect.stringMatching(/^“The day” could not be deleted/)]);
});

test('a film that is deleted before the service has told its jobs goes with them all', async () => {
  putFilm('day', { files: clips, cloudJobId: 'job_1', drafts: [{}] });
  putJob('job_1', { clientProjectId: 'day' });
  // Only the projects are refreshed, unlike in remove(), so job_1 has not been asked for when the
  // removal begins.
  await refreshProjects();
  await removeUnasked();
  expect(left()).toEqual([]);
});

test('an expired sign-in is told as one, not as a service that is away', async () => {
  putFilm('day', { files: clips, cloudJobId: 'job_1', drafts: [{}] });
  page.answers = () => new Response('{}', { status: 401 });
  useSession.setState({ hasExpired: true });
  await remove(project);
  // The session store outlives the test and beforeEach does not reset it. Left at true, it would
  // turn a later "can’t be reached" message into the one about signing in.
  useSession.setState({ hasExpired: false });
  expect(told()).toEqual([expect.stringMatching('log in again')]);
  expect(left()).toEqual(['day']);
});

test('an earlier film of a chapter that is being made anew goes with its movie, wherever it is kept', async () => {
  const fullMovieChapter = { id: 'opening', name: 'Intro', parentProjectId: 'day' };
  putJob('job_2', { mode: 'veloran', fullMovieChapter });
  const chapters = [{ id: 'opening', flow: { cloudJobId: 'job_2', files: clips } }];
  page.disk.set('day', { type: 'zaze', name: 'The day', zaze: { chapters } });
  const flow = { cloudJobId: 'job_1', review: {}, files: clips };
  films.set('before', { id: 'before', weddingId: 'day', flow });
  const anew = { projectId: 'before', files: clips, songs: [], cloudJobId: 'job_3' };
  // Plays a film under way that becomes a project of its own when it is closed: closing 'before'
  // creates 'apart' with job_3. closeFilm reports job_3, and removeFilm then finds 'apart' by that
  // job. True means that the film could be left; false would stop the removal.
  const leave = () => {
    films.set('apart', { id: 'apart', weddingId: 'day', flow: anew });
    return true;
  };
  const open = { film: { getState: () => anew }, project: { replace: leave } };
  useOpenFilm.setState({ flow: open as unknown as Highlights });
  // The list does not tell yet whose it is.
  putJob('job_3', {});
  await remove(project);
  expect(left()).toEqual([]);
});

test('a project that the disk keeps is no success', async () => {
  // The project is still on disk when removeProject lists again, so it reports the failure and
  // removeWedding adds no 'Project removed'.
  page.bridge.deleteProject = async () => false;
  page.disk.set('day', { mpClips: clips });
  await remove(project);
  expect(told()).toEqual(['Delete failed']);
});

test.each([
  ['film', 'day'],
  ['earlier film of a chapter', 'before'],
])('an open %s that the service keeps is on screen again', async (_what, id) => {
  const flow = { files: clips, cloudJobId: 'job_1' };
  films.set(id, { id, weddingId: 'day', flow });
  // In the second row the doomed project is the movie on disk, and the open film belongs to it
  // through weddingId.
  if (id !== 'day') page.disk.set('day', { type: 'zaze', name: 'The day', zaze: {} });
  putJob('job_1', { clientProjectId: id });
  const shown: unknown[] = [];
  const flowOf = (projectId: string | null, files: typeof clips) => {
    // Notes each change of the screen: null is the film being closed, a record is one being shown.
    const replace = (film: ProjectRecord | null) => shown.push(film?.id ?? 'empty');
    const film = { getState: () => ({ projectId, files, songs: [] }) };
    return { film, project: { replace } } as unknown as Highlights;
  };
  useOpenFilm.setState({ flow: flowOf(id, clips) });
  // Once the film is closed, an empty one takes its place, as reopen only shows the old film again
  // where no songs or files are open. Setting it calls this listener once more, which then finds a
  // flow and stops.
  const stop = useOpenFilm.subscribe(
    ({ flow }) => flow ?? useOpenFilm.setState({ flow: flowOf(null, []) }),
  );
  service = 'refuses';
  await remove(project);
  // Unsubscribed before the flow is cleared, or the listener would fill it again and leave an open
  // film to later tests.
  stop();
  useOpenFilm.setState({ flow: null });
  // Closed before the deletion was tried, then shown again after the refusal, each exactly once.
  expect(shown).toEqual(['empty', id]);
});
