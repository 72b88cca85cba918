/*
 * Checks what a user is told at a start about full movies left behind: one notice when the newest
 * movie has a begun chapter without a finished film, and one for each export that was cut off. The
 * tests fill the shared project store, start the teller and read the shared toast list. Storage,
 * the resumed product, the page's own copy of a movie and the opening of projects are replaced.
 * The stores outlive a test, so each test stops its teller and sets what it relies on.
 */
import { expect, test, vi } from 'vitest';
import type { MulticamCamera } from '../../../common/projects/full-movie-project.ts';
import type { StoredMovie } from '../../../common/projects/stored-movie.ts';
import { markExport } from '../../fullmovie/export-mark.ts';
import { movieExports } from '../../fullmovie/whole-film.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { useOpenMovie } from '../shown-movie.ts';
import { tellOfUnfinishedMovie } from './unfinished-movie.ts';

/**
 * Hoisted, so that the stub is in place before the imported modules run. The map is handed back
 * for a test to count what is still stored.
 */
const kept = vi.hoisted(() => {
  const kept = new Map<string, string>();
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  };
  vi.stubGlobal('localStorage', storage);
  return kept;
});

/** What the page was loaded anew for. */
const resumed = vi.hoisted(() => ({ product: null as string | null }));
// Only this one function is replaced. It reads the product at each call, so a test can change it
// later.
vi.mock('../resume.ts', async (load) => ({
  ...(await load<object>()),
  readResumeProduct: () => resumed.product,
}));
vi.mock('../../projects/storage/tovix-project-storage.ts', () => ({ tovixProjectStorage: {} }));
/** The last movie as its page left it, later than the list has it. */
const left = vi.hoisted(() => ({ copy: null as object | null }));
// Lays the page's copy over the listed movie; with a null copy the listed one comes back
// unchanged.
vi.mock('./open-movie.ts', () => ({
  withScreenCopy: async (_id: string, saved: object) => ({ ...saved, ...left.copy }),
}));
vi.mock('./open-project.ts', () => ({ openProject: async () => true }));

const movie = (id: string, savedAt: number, zaze: StoredMovie) => ({
  ...{ id, savedAt, zaze, type: 'zaze' as const, name: 'Full movie' },
});
const cameras = [{ id: 'a', files: ['/a.mp4'] }] as MulticamCamera[];
const flow = { files: [{ path: '/b.mp4', name: 'b.mp4' }] };
const ceremony = { id: 'ceremony', engine: 'zaze' as const };
const result = { video: '/film.mp4' };

// The older movie has a ceremony without a film in every row, so the last row, with no notice,
// also shows that only the newest movie counts. Its party has no footage and so needs no film. In
// the third row a result exists, but the run that is still processing makes the movie unfinished.
test.each<[string, StoredMovie, number]>([
  ['its ceremony has no film', { chapters: [ceremony], cameras }, 1],
  ['another chapter has none', { chapters: [ceremony, { id: 'a', flow }], cameras, result }, 1],
  [
    'its ceremony was being cut anew',
    { chapters: [ceremony], cameras, result, runState: { status: 'processing' } },
    1,
  ],
  ['all that was begun has', { chapters: [ceremony, { id: 'party' }], cameras, result }, 0],
])('after a start the last movie is offered when %s', async (_name, last, notices) => {
  // Started before the list is loaded: until then nothing may be told.
  const stop = tellOfUnfinishedMovie();
  expect(useToastList.getState()).toHaveLength(0);
  const projects = [movie('old', 1, { chapters: [ceremony], cameras }), movie('last', 2, last)];
  useProjectsAndJobs.setState({ projects, projectsLoaded: true });
  // The notice follows an awaited read of the page's copy, so pending promises must settle before
  // the toasts are counted.
  await new Promise((resolve) => setTimeout(resolve));
  expect(useToastList.getState()).toHaveLength(notices);
  // Opening the movie itself takes the notice back, with the teller still at work.
  if (notices > 0) useOpenMovie.setState({ projectId: 'last' });
  else stop();
  expect(useToastList.getState()).toHaveLength(0);
  stop();
  useOpenMovie.setState({ projectId: null });
  useProjectsAndJobs.setState({ projects: [], projectsLoaded: false });
});

test('nobody is told of a movie that was left right after its last film was finished', async () => {
  // The list still has the outro running, which alone would raise the notice; the copy below has
  // it done and reviewed, and that one decides.
  const flow = { files: [{ path: '/b.mp4', name: 'b.mp4' }], generateState: 'running' as const };
  const chapters = [{ id: 'outro', flow }];
  left.copy = {
    zaze: { chapters: [{ id: 'outro', flow: { ...flow, generateState: 'done', review: {} } }] },
  };
  useProjectsAndJobs.setState({ projects: [movie('last', 1, { chapters })], projectsLoaded: true });
  const stop = tellOfUnfinishedMovie();
  await new Promise((resolve) => setTimeout(resolve));
  expect(useToastList.getState()).toEqual([]);
  stop();
  left.copy = null;
});

// Cut-off exports are told before the check for a resumed page, so both rows expect the same
// notices.
test.each([
  ['start', null],
  ['page that is loaded anew', 'full-movie'],
])('a %s tells once of each export that was cut off', (_what, product) => {
  resumed.product = product;
  for (const id of ['old', 'last']) markExport(id);
  const projects = [
    { ...movie('old', 1, { cameras, result }), name: 'first' },
    { ...movie('last', 2, { cameras, result }), name: 'second' },
  ];
  // With no movies listed, both marks have unknown ids and must be kept until their account is
  // back.
  useProjectsAndJobs.setState({ projects: [], projectsLoaded: true });
  // Another account starts before.
  tellOfUnfinishedMovie()();
  useProjectsAndJobs.setState({ projects });
  const told = ['first', 'second'].map((name) => `The export of “${name}” was interrupted.`);
  // The first pass shows both notices and uses up the marks, so the second has nothing to tell.
  for (const messages of [told, []]) {
    const stop = tellOfUnfinishedMovie();
    expect(useToastList.getState().map(({ message }) => message)).toEqual(messages);
    // Whoever exports one of them again knows.
    movieExports.setState({ old: {} as ReturnType<typeof movieExports.getState>[string] });
    expect(useToastList.getState().map(({ message }) => message)).toEqual(messages.slice(1));
    movieExports.setState({}, true);
    stop();
    useToastList.setState([], true);
  }
  expect(kept.size).toBe(0);

  // An export that still runs was not cut off: nothing is told and its mark stays stored.
  markExport('old');
  movieExports.setState({ old: {} as ReturnType<typeof movieExports.getState>[string] });
  tellOfUnfinishedMovie()();
  expect(useToastList.getState()).toEqual([]);
  expect(kept.size).toBe(1);
  movieExports.setState({}, true);
});
