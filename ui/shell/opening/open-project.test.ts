/*
 * Checks that whatever was opened last stays on screen, and that a full movie at work is neither
 * lost nor brought back wrongly. A pretend bridge with a small disk stands in for the application,
 * and the browser storage is mocked as unavailable, so projects come from that disk or are rebuilt
 * from jobs. Several tests hold the service's answer back, act while an opening waits for it, then
 * release it and look at the stores. These stores belong to their modules and outlive a test, so
 * they are set back before each one; a test that fills the job list empties it again itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { FullMovieProject } from '../../../common/projects/full-movie-project.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { type MediaPoolPage, openMediaPoolPage } from '../../../tests/support/media-pool-page.ts';
import { removeWithConsent } from '../../../tests/support/remove-with-consent.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { useMediaPool } from '../../mediapool/project.ts';
import { refreshProjects, useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import type { CloudJob } from '../../service/jobs.ts';
import type { Highlights } from '../../veloran/flow/highlights.ts';
import { showFilm, useOpenFilm } from '../open-film.ts';
import { useProduct } from '../product.ts';
import { useOpenMovie } from '../shown-movie.ts';
import { beginMovie } from './open-movie.ts';
import { closeProjects, openProject, reopenMovie } from './open-project.ts';
import { resumeJob } from './resume-job.ts';
import { switchProduct } from './switch-product.ts';

// With available false, openProject skips the list of saved films and withScreenCopy returns the
// project just as the bridge loaded it. There is no request method here: filmsOfJobs throws on it,
// and quietly turns that into null.
vi.mock('../../projects/storage/tovix-project-storage.ts', () => ({
  tovixProjectStorage: {
    ...{ available: false, keys: () => [], writesOf: () => ({}) },
    ...{ getItem: () => null, setItem: () => {}, removeItem: () => {} },
  },
}));

/**
 * Having no type, it passes the checks for a full movie and for reels, and so opens in the media
 * pool.
 */
const pool: LegacyProject = { name: 'Garden', mpClips: [{ path: '/a.mp4', name: 'a.mp4' }] };
/**
 * The closing chapter names job_1 but carries neither files nor songs, so its record does not
 * count as whole and opening it leads to the service. That wait is what the tests below step into.
 */
const movie: FullMovieProject = {
  type: 'zaze',
  name: 'The day',
  zaze: { chapters: [{ id: 'opening' }, { id: 'closing', flow: { cloudJobId: 'job_1' } }] },
};

/** Opens a highlights film that is being made. */
const openFilm = (flow: StoredFlow) => {
  // Only the two stores that are read here exist, hence the cast through unknown.
  const film = createStore(() => flow);
  const making = createStore(() => ({ what: 'review' }));
  useOpenFilm.setState({ flow: { film, making } as unknown as Highlights });
};

let page: MediaPoolPage;
beforeEach(async () => {
  // Drawing is put on a timer, so code that waits for a frame goes on without a browser painting
  // one.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw));
  page = openMediaPoolPage({
    // A project's file doesn't name it.
    loadProject: async (id) => page.disk.get(id) ?? null,
    listVeloranProjects: async () => [],
    getZazeState: async () => null as never,
    // A refusal makes recoveredFilms give an empty list: nothing is recovered from the disk behind
    // a test's back.
    projectDiskRequest: async () => ({ ok: false, error: '' }),
  });
  // The disk has to be filled before refreshProjects runs, or the list would not know these two
  // projects.
  page.disk.set('pool', pool).set('movie', movie);
  await refreshProjects();
  useProjectsAndJobs.setState({ jobsLoaded: true });
  useOpenMovie.setState(useOpenMovie.getInitialState());
  useProduct.setState({ mode: 'highlights', loading: null });
  useToastList.setState([], true);
  // This film names the movie it shares footage with, which gives switchProduct('full-movie') a
  // movie to open.
  openFilm({ projectId: 'proj_1', sharedMovieId: 'movie', files: [] });
});
afterEach(() => vi.unstubAllGlobals());

/** The service keeps its answers back until this is called. */
const holdService = (): (() => void) => {
  // The function given to a Promise runs at once, so answer is already the real release when it is
  // returned. A test that wants no delay calls holdService()() and releases it straight away.
  let answer = () => {};
  const held = new Promise<void>((release) => {
    answer = release;
  });
  page.answers = async () => {
    await held;
    return { status: 'done', selectedClipsUrl: 'https://clips' };
  };
  page.bridge.fetchJson = async () => ({ ok: true, data: {} });
  return answer;
};

/**
 * Its jobId is the one that the closing chapter of the movie above holds. An empty parentProjectId
 * makes it a chapter whose movie is gone.
 */
const chapterJob = (parentProjectId: string) =>
  ({
    jobId: 'job_1',
    name: 'Intro',
    settings: {
      mode: 'veloran',
      fullMovieChapter: { id: 'closing', name: 'Outro', parentProjectId },
    },
  }) as CloudJob;

// All three ways begin a run, and opening the pool begins a newer one. The older run's still() is
// false from then on, so its late result has to be dropped without a trace.
test.each<[string, () => Promise<unknown>]>([
  ['a full movie', () => openProject('movie')],
  ['a chapter whose movie is gone', () => resumeJob(chapterJob(''))],
  ['the full movie of the highlights', () => switchProduct('full-movie')],
])('what is opened while %s is on its way stays open', async (_what, open) => {
  const answer = holdService();
  const opening = open();
  // The pool may be opened only after the first opening has reached the service; earlier, the test
  // would not catch it halfway.
  await vi.waitFor(() => expect(page.calls).not.toEqual([]));
  expect(useProduct.getState().loading).toBe('full-movie');
  await openProject('pool');
  expect(useProduct.getState().loading).toBeNull();
  answer();
  await opening;
  expect(useProduct.getState()).toEqual({ mode: 'media-pool', loading: null });
  expect(useMediaPool.getState().id).toBe('pool');
  // restoreAndShow asks still() after the restoring and returns before putMovie, so no movie was
  // put in place. A failure of the older run would be silent too, as openProject tells one only
  // while it is current.
  expect(useOpenMovie.getState().initial).toBeNull();
  expect(useToastList.getState()).toEqual([]);
});

// A record that has chapters is not lost, so fillInRecord takes no chapter jobs for it. The job of
// the party must not add a fourth chapter, and the job of the ceremony must not turn its setup
// into a finished run.
test('what was removed from a movie, or begun anew, stays so: its jobs bring back nothing', async () => {
  holdService()();
  const jobOf = (id: string) => ({
    ...chapterJob('movie'),
    jobId: `job_${id}`,
    settings: { mode: 'zaze', fullMovieChapter: { id, name: id, parentProjectId: 'movie' } },
  });
  const chapters = [{ id: 'ceremony', engine: 'zaze' as const }, ...(movie.zaze.chapters ?? [])];
  page.disk.set('movie', { ...movie, zaze: { chapters } });
  // The list was read before the disk changed, and loadProject compares with the listed entry, so
  // it is read again.
  await refreshProjects();
  useProjectsAndJobs.setState({ jobs: ['ceremony', 'party'].map(jobOf) as CloudJob[] });
  await openProject('movie');
  const { initial } = useOpenMovie.getState();
  expect(initial?.chapters?.map(({ id }) => id)).toEqual(['ceremony', 'opening', 'closing']);
  expect(initial).toMatchObject({ runState: { status: 'setup' } });
  useProjectsAndJobs.setState({ jobs: [] });
});

// reopenMovie brings its own still(), which looks only at the reopening id. Switching products
// therefore does not cancel it, and since openProject shows nothing when onTheWay is given, the
// highlights stay in front until the user switches.
test('a movie that opens again after a reload is there, whatever its user looked at meanwhile', async () => {
  openFilm({ projectId: 'proj_empty', files: [] });
  const answer = holdService();
  useOpenMovie.setState({ reopening: 'movie' });
  useProduct.setState({ mode: 'full-movie' });
  const reopened = reopenMovie();
  await vi.waitFor(() => expect(page.calls).not.toEqual([]));
  await switchProduct('highlights');
  await switchProduct('full-movie');
  await switchProduct('highlights');
  answer();
  await reopened;
  expect(useProduct.getState().mode).toBe('highlights');
  await switchProduct('full-movie');
  expect(useOpenMovie.getState()).toMatchObject({ projectId: 'movie', reopening: null });
});

// Both acts have to end the reopening, or the answer that comes afterwards would put the movie
// back for the next user, or after its removal.
test.each<[string, () => unknown]>([
  ['its user signs out', () => closeProjects()],
  ['it is removed', () => removeWithConsent('movie')],
])('a movie that opens again after a reload stays closed when %s meanwhile', async (_why, act) => {
  page.bridge.deleteProject = async (id) => page.disk.delete(id);
  const answer = holdService();
  useOpenMovie.setState({ reopening: 'movie' });
  const reopened = reopenMovie();
  await vi.waitFor(() => expect(page.calls).not.toEqual([]));
  await act();
  answer();
  await reopened;
  expect(useOpenMovie.getState()).toMatchObject({ projectId: null, reopening: null });
});

// The deleted movie could not come back anyway; what counts is that reopening is cleared, so that
// nothing waits for it beside the chapter's new movie.
test('a chapter that is opened takes the place of a movie that is still on its way back', async () => {
  holdService()();
  page.disk.delete('movie');
  useOpenMovie.setState({ reopening: 'movie' });
  await resumeJob(chapterJob(''));
  expect(useOpenMovie.getState()).toMatchObject({ name: 'Outro', reopening: null });
});

// No file has the id far, so the movie is rebuilt from its chapter job. Its chapter has no footage
// or song, checkInputs throws MADE_ELSEWHERE, and tellFailure passes that reason on in its own
// words because trying again would not help.
test('a full movie of another computer says where it can be opened', async () => {
  holdService()();
  useProjectsAndJobs.setState({ jobs: [chapterJob('far')] });
  expect(await openProject('far')).toBe(false);
  const told = useToastList.getState().map(({ message }) => message);
  expect(told).toEqual([expect.stringContaining('Open it where it was made')]);
  useProjectsAndJobs.setState({ jobs: [] });
});

test('a movie that is open goes on when it is opened again, and its uploads with it', async () => {
  await openProject('movie');
  const open = beginMovie(() => {});
  // Put into the store by hand, as the movie's screen would do by calling open().
  useOpenMovie.setState({ movie: open });
  const { key } = useOpenMovie.getState();
  await openProject('pool');
  await openProject('movie');
  expect(useProduct.getState().mode).toBe('full-movie');
  await resumeJob(chapterJob('movie'));
  // putMovie is given a new key at every opening, so an unchanged key proves that showOpenMovie
  // took the movie as it was. The closing chapter holds job_1, which is why it only had to be
  // brought into view.
  expect(useOpenMovie.getState().key).toBe(key);
  expect(open.record.getState().viewedChapterId).toBe('closing');
});

test('a movie that is removed while it is open does not come back', async () => {
  page.bridge.deleteProject = async (id) => page.disk.delete(id);
  await openProject('movie');
  const open = beginMovie(() => {});
  useOpenMovie.setState({ movie: open });
  // Left unawaited on purpose: the removal has to overtake a save that is under way. Neither that
  // save nor a later one may write the file again, so both answer false and only the pool is on
  // the disk.
  const saving = open.save();
  await removeWithConsent('movie');
  expect([await saving, await open.save()]).toEqual([false, false]);
  expect([...page.disk.keys()]).toEqual(['pool']);
  expect(useOpenMovie.getState()).toMatchObject({ projectId: null, initial: null });
});

// The running ceremony is what would be lost if the page were loaded anew or the movie restored.
// The stubbed reload shows that showing a film and coming back needs neither.
test('a movie that is being made goes on, whichever film is opened beside it', async () => {
  const reload = vi.fn();
  vi.stubGlobal('location', { reload });
  await openProject('movie');
  const open = beginMovie(() => {});
  useOpenMovie.setState({ movie: open });
  const { key } = useOpenMovie.getState();
  open.changeCeremony({ phase: 'running' });
  useOpenFilm.setState({ flow: null });
  await showFilm({ flow: {} }, { still: () => true });
  expect(useProduct.getState().mode).toBe('highlights');
  await switchProduct('full-movie');
  expect(useOpenMovie.getState().key).toBe(key);
  expect(reload).not.toHaveBeenCalled();
});

test('a movie and a film of two couples are made side by side, each of its own footage', async () => {
  const open = beginMovie(() => {});
  // Opening subscribes shareFootage to the product, so the switch further down asks whether the
  // open film belongs to this movie.
  const close = open.open();
  const flow = { files: [{ path: '/ana.mp4', name: 'ana.mp4' }] };
  open.changeChapters((chapters) => chapters.map((chapter) => ({ ...chapter, flow })));
  open.changeCeremony({ phase: 'running' });
  useOpenMovie.setState({ projectId: open.projectId });
  openFilm({ projectId: 'proj_2', files: [{ path: '/lia.mp4', name: 'lia.mp4' }] });
  await switchProduct('full-movie');
  // The movie was not reopened, nor was it begun beside proj_2, so adopt must not be called: no
  // shared highlights, and none of the other couple's files.
  expect(open.record.getState()).toMatchObject({
    sharedHighlightsId: null,
    library: { files: [] },
  });
  await switchProduct('highlights');
  expect(useProduct.getState().mode).toBe('highlights');
  expect(useToastList.getState()).toEqual([]);
  // Ends the subscription, which would otherwise answer to product changes in later tests.
  close();
});
