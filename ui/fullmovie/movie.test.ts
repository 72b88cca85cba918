/*
 * Drives the full movie model the way its page does and checks what reaches the disk, the message
 * line and the toasts. A test creates a movie, speaks for its chapters through `reportsOf(id)` or
 * a chapter host, moves the fake clock, and then reads the record or what was saved. Saving takes
 * two steps here: changes go through `storage` into `copies`, and the bridge's `saveProject` reads
 * them back from there and appends the whole project to `saved`. The switches `missing`,
 * `isDiskFull` and `diskMs` make the fake drive fail or lag and are reset after each test. Timers
 * are fake, so a save that is due by the clock happens only once a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createWorkingFilms } from '../../backend/projects/working-films.ts';
import type { FilmCopyResult } from '../../common/bridge/deliveries.ts';
import { SOURCES_AWAY } from '../../common/bridge/renders.ts';
import type { FootageFile } from '../../common/films/footage.ts';
import type { DiskRequest } from '../../common/projects/disk-store.ts';
import type { FullMovieProject } from '../../common/projects/full-movie-project.ts';
import { readMovie, type StoredMovie } from '../../common/projects/stored-movie.ts';
import { useToastList } from '../kit/toasts.tsx';
import { type Relinked, relinked } from '../media/relinked.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { noteMoved } from '../projects/library/moved-footage.ts';
import type { ProjectStorage } from '../projects/storage/project-storage.ts';
import { pause } from '../shared/pause.ts';
import { messageNow } from './generate.ts';
import { newChapter } from './model/chapter-list.ts';
import type { ChapterApi, FullFilm, MontageTimeline } from './model/hand-over.ts';
import { createMovie, type MovieParts } from './movie.ts';
import { chapterHost } from './multicam/host.ts';
import { removeChapter } from './remove-chapter.ts';
import { createWholeFilm, movieExports } from './whole-film.ts';

/**
 * Projects the fake bridge accepted, oldest first. A refused save adds nothing, so the length
 * counts successful saves only.
 */
const saved: FullMovieProject[] = [];
/**
 * Paths that count as absent from the drive. Any path not listed exists, so a test that moves a
 * folder only has to list the old places.
 */
const missing = new Set<string>();
let isDiskFull = false;
/**
 * Milliseconds each storage request waits before its change is applied. With 0 there is no timer
 * at all, so a save can end without the clock being moved.
 */
let diskMs = 0;

/**
 * One store for the whole run, not emptied between tests. Movies are kept apart in it only by the
 * key that comes with each change.
 */
const copies = createWorkingFilms();
/** How long each message was that told of a movie. */
const told: number[] = [];
const storage = {
  writesOf: () => ({
    // The key picks the movie and the rest of the request is the change itself, so `copies` can
    // apply it without knowing of the request's form.
    request: async ({ key, ...change }: DiskRequest<'change-film'>) => {
      // Measured before the delay, so a message counts from the moment it is sent, even while the
      // disk is still busy with it.
      told.push(JSON.stringify(change.members).length);
      if (diskMs > 0) await pause(diskMs);
      return copies.change(key, change);
    },
    // Does nothing, because only the test of a page that is left looks at this way of writing, and
    // it brings a storage of its own.
    setItem: () => {},
  }),
} as unknown as ProjectStorage;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', {
    addEventListener: () => {},
    removeEventListener: () => {},
    desktopBridge: {
      // One answer per path, in the order asked. Tests replace this method when the drive should
      // not answer at all.
      checkFilesExist: async (paths: string[]) => paths.map((path) => !missing.has(path)),
      getCaptureTimes: async () => ({}),
      // The call carries only part of the project; the rest is read from the working copy under
      // `movieKey` and laid over it. A change that never went through `storage` is therefore
      // missing from `saved`, which is how the tests notice it.
      saveProject: async (_id: string, told: FullMovieProject, options: { movieKey: string }) => {
        // Refuses before anything is read or kept, so a failed attempt leaves `saved` as it was.
        if (isDiskFull) return false;
        const project = {
          ...told,
          ...JSON.parse(copies.read(options.movieKey, ['savedAt'])?.pieces.join('') ?? ''),
        };
        saved.push(project);
        return project;
      },
    },
  });
});
// `told`, `copies`, the toast list and the projects store outlive a test. A test that counts in
// them has to empty them itself or look at the last entry only.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // Emptied in place, since the bridge and the tests share this one array.
  saved.length = 0;
  missing.clear();
  isDiskFull = false;
  diskMs = 0;
});

/**
 * Only creates the movie. Tests that expect saves by the clock also call `open()`, and they keep
 * the function it returns to leave the movie again. With no project id given, the movie brings its
 * own, which `movie.projectId` tells.
 */
const openMovie = (initial: MovieParts['initial'] = null) =>
  createMovie({ projectId: null, initial, storage, getUserId: () => 'usr_1' });

/**
 * The smallest change that counts as content: one file in a montage chapter, named by its path so
 * that it is easy to find in a stored text.
 */
const footage = (path: string) => ({ flow: { files: [{ path, name: path }] } });

test('a page that is left keeps the last change of a chapter that was opened after its movie', () => {
  const page = new EventTarget();
  // A real event target replaces the stub so that `beforeunload` can be dispatched. It has no
  // desktop bridge, so what is kept must go through `setItem`.
  vi.stubGlobal('window', page);
  const left: string[] = [];
  const writes = { setItem: (_key: string, movie: string) => left.push(movie) };
  const own = { writesOf: () => writes } as unknown as ProjectStorage;
  // The clock was an hour fast when it was saved.
  const savedAt = Date.now() + 3_600_000;
  // The stored time lies 3,600,000 ms ahead of the clock. The copy written on leaving must still
  // carry a later one, so taking the current time alone would not pass the last check.
  useProjectsAndJobs.setState({ projects: [{ id: 'movie', savedAt }] });
  const movie = createMovie({
    ...{ projectId: 'movie', initial: null, storage: own },
    getUserId: () => 'usr_1',
  });
  const close = movie.open();
  const { onChange, onLastCopy } = movie.reportsOf('closing');
  // The chapter hands its change over only when it is asked for a last copy, which happens while
  // the page is being left. The movie has to ask its chapters first and write afterwards, or the
  // outro would be lost.
  onLastCopy(() => onChange(footage('/outro.mp4')));
  page.dispatchEvent(new Event('beforeunload'));
  close();
  expect(left.join()).toContain('/outro.mp4');
  expect(JSON.parse(left[0] ?? '').savedAt).toBeGreaterThan(savedAt);
});

test('a movie is saved once something was put into it, and again until it is', async () => {
  const movie = openMovie();
  const close = movie.open();
  // Taking a chapter out of an untouched movie puts nothing into it, so a second later there is
  // still no save.
  movie.changeChapters((chapters) => chapters.slice(1));
  await vi.advanceTimersByTimeAsync(1000);
  expect(saved).toEqual([]);

  // The first attempt meets a full disk. No further change follows, so the one project found in
  // `saved` can only come from the movie trying again by itself.
  isDiskFull = true;
  movie.reportsOf('closing').onChange(footage('/outro.mp4'));
  await vi.advanceTimersByTimeAsync(1000);
  isDiskFull = false;
  await vi.advanceTimersByTimeAsync(1000);
  expect(saved).toHaveLength(1);
  expect(saved[0]).toMatchObject({ type: 'zaze', name: 'Full movie' });
  close();

  // Reading the stored form back must give the same chapters as the record it came from, which
  // ties `readMovie` to what is written.
  const again = openMovie(readMovie(saved[0]?.zaze ?? {}));
  expect(again.record.getState().chapters).toEqual(movie.record.getState().chapters);
});

// In the first case the drive tells nothing about the clip. In the second a file does lie at the
// path, taken on 8 August 2026 (months count from 0, so 7 is August), but it is marked as another
// one. Neither may replace the known day.
test.each([
  ['its drive is away', {}, {}],
  ['another wedding’s files lie there', { '/1.mp4': Date.UTC(2026, 7, 8, 12) }, { isOther: true }],
])('a movie keeps the day of its wedding while %s', async (_case, times, found) => {
  // Changes only this test's bridge, as `beforeEach` builds a new object each time.
  Object.assign(window.desktopBridge ?? {}, {
    getCaptureTimes: async () => times,
    resolveMediaPaths: async (paths: string[]) =>
      paths.map((path) => ({ path, exists: false, ...found })),
  });
  const known = { id: 'movie', type: 'zaze' as const, weddingDate: '2026-06-20', zaze: {} };
  useProjectsAndJobs.setState({ projects: [known] });
  const cameras = [{ id: 'a', name: 'A', role: 'primary' as const, files: ['/1.mp4'] }];
  const initial = { cameras, sources: { '/1.mp4': { bytes: 1 } } };
  const movie = createMovie({ projectId: 'movie', initial, storage, getUserId: () => 'usr_1' });
  // Not awaited at once: the clock stands still until it is advanced, so a wait on a timer inside
  // the save could never end.
  const saving = movie.save();
  await vi.advanceTimersByTimeAsync(1000);
  await saving;
  // The name is built from the same day as `weddingDate`. Had the other wedding's file counted,
  // both would say 8 August.
  expect(saved.at(-1)).toMatchObject({
    name: '20.06.2026 — Full movie',
    weddingDate: '2026-06-20',
  });
});

test('a movie that an earlier version stored opens whole, and is stored with the names it had', async () => {
  const cameras = [{ id: 'a', name: 'Camera A', role: 'primary' as const, files: ['/dance.mp4'] }];
  const dance = { cameras, audioFile: '/dance.wav', hdOutPath: '/Party.mp4' };
  const toast = { files: ['/toast.mp4'], recorders: ['/toast.wav'], excludedFiles: [] };
  // The stored names are shifted against those in the record: `uncut` opens as `live`, and the
  // `live` of a multicam chapter opens as `multicam`. A chapter can hold both, as the party does,
  // so each must be renamed without overwriting the other.
  const stored: StoredMovie = {
    chapters: [
      { id: 'toasts', engine: 'uncut', live: {}, name: 'Toasts', uncut: toast },
      { id: 'party', name: 'Party', engine: 'multicam', uncut: { files: [] }, live: dance },
      { id: 'closing', name: 'Outro', engine: null, ...footage('/outro.mp4') },
    ],
  };
  const movie = openMovie(readMovie(stored));
  const [toasts, party] = movie.record.getState().chapters;
  expect([toasts?.engine, toasts?.live, party?.multicam]).toEqual(['live', toast, dance]);
  await movie.save();
  // Compared as text, because `toEqual` would overlook the order of the keys and fields that are
  // undefined. The stored form must come out exactly as it went in.
  expect(JSON.stringify(saved[0]?.zaze.chapters)).toBe(JSON.stringify(stored.chapters));
});

test('a save that a later one overtakes ends as that one does', async () => {
  const movie = openMovie();
  movie.reportsOf('closing').onChange(footage('/outro.mp4'));
  // Three calls share one write, and each of them resolves to the result of that write. A caller
  // that was overtaken may not be told of a failure that did not happen.
  expect(await Promise.all([movie.save(), movie.save(), movie.save()])).toEqual([true, true, true]);
  expect(saved).toHaveLength(1);
  isDiskFull = true;
  // The same holds for a failure: the overtaken call may not report success when the save that
  // replaced it was refused.
  expect(await Promise.all([movie.save(), movie.save()])).toEqual([false, false]);
});

test('on a slow disk a movie that keeps changing is saved all the same', async () => {
  const movie = openMovie();
  const close = movie.open();
  // A change comes every 300 ms for 6 seconds while each storage request takes 700 ms. A save that
  // waited for a quiet moment, or began anew at each change, would not get done inside the loop.
  diskMs = 700;
  for (let change = 0; change < 20; change += 1) {
    movie.reportsOf('closing').onChange(footage(`/${change}.mp4`));
    await vi.advanceTimersByTimeAsync(300);
  }
  expect(saved.length).toBeGreaterThan(0);
  close();
  // Lets the writes still under way after closing finish, so the last project saved can be
  // compared with the final record.
  await vi.runAllTimersAsync();
  expect(saved.at(-1)?.zaze.chapters).toEqual(movie.record.getState().chapters);
});

test('of thousands of clips the one that was tagged is told alone', async () => {
  const movie = openMovie();
  const close = movie.open();
  // Written out, even the shortest of these clips takes 28 characters, so the full list is more
  // than 56,000. That makes the limit of 500 further down a clear sign that the list was not sent
  // again.
  const files = Array.from({ length: 2000 }, (_, index) => ({ path: `/${index}.mp4`, name: 'C' }));
  const { onChange } = movie.reportsOf('opening');
  onChange({ flow: { files } });
  await vi.advanceTimersByTimeAsync(1000);
  // Forgets the first, full message so that only the one caused by the tag is counted.
  told.length = 0;
  const [first = { path: '', name: '' }, ...others] = files;
  // The other 1,999 clips are the same objects as before; only the first is a new one with a tag.
  onChange({ flow: { files: [{ ...first, tag: 'outdoor' }, ...others] } });
  await vi.advanceTimersByTimeAsync(1000);
  expect(told).toHaveLength(1);
  expect(told[0]).toBeLessThan(500);
  // A short message is not enough: the working copy must have put it in the right place, so the
  // whole saved list is compared with the record.
  expect(saved.at(-1)?.zaze.chapters).toEqual(movie.record.getState().chapters);
  close();
});

test('the cameras of a ceremony are saved before it is cut, and then whatever is changed', async () => {
  const movie = openMovie();
  const close = movie.open();
  // A new array with the same cameras is no content, so it must not start a save. A recorder file
  // is, even though nothing has been cut yet.
  movie.changeCeremony({ cameras: [...movie.record.getState().ceremony.cameras] });
  await vi.advanceTimersByTimeAsync(1000);
  expect(saved).toEqual([]);
  movie.changeCeremony({ recorderFiles: ['/rec.wav'] });
  await vi.advanceTimersByTimeAsync(1000);
  expect(saved[0]?.zaze.recorderFiles).toEqual(['/rec.wav']);
  // Once the movie has content, removing chapters is saved too, unlike in a movie that is still
  // untouched.
  movie.changeChapters((chapters) => chapters.filter(({ id }) => id === 'ceremony'));
  await vi.advanceTimersByTimeAsync(1000);
  expect(saved.at(-1)?.zaze.chapters).toHaveLength(1);
  close();
});

test('a chapter that is cut is saved when that begins and ends, not at each percent', async () => {
  const movie = openMovie();
  const close = movie.open();
  const cut = chapterHost(movie, 'party');
  const cameras = cut.cut.getState().cameras.map((camera) => ({ ...camera, files: ['/a.mp4'] }));
  // The footage and the start of the cut arrive in one change and make the single save that is
  // counted after the percentages.
  cut.change({ cameras, phase: 'running' });
  await vi.advanceTimersByTimeAsync(1000);
  for (const pct of [1, 2]) {
    // Each step is given a full second, long enough for a save to happen if progress asked for
    // one.
    cut.change({ pct, stage: `${pct}` });
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(saved).toHaveLength(1);
  cut.change({ phase: 'done' });
  await vi.advanceTimersByTimeAsync(1000);
  // Stored multicam work lies under `live`, its stored name. The percentage is still 2: it was not
  // saved when it came, but goes along with the save at the end.
  const party = saved.at(-1)?.zaze.chapters?.find(({ id }) => id === 'party');
  expect(party?.live?.runState).toMatchObject({ status: 'done', pct: 2 });
  close();
});

test('Generate starts every open chapter, or none and says why', async () => {
  const movie = openMovie();
  const started: string[] = [];
  // Stands in for a chapter that is ready and notes its id when started. Fields in `api` come last
  // and so override these defaults.
  const say = (id: string, api: Partial<ChapterApi> = {}) =>
    movie.reportsOf(id).onApi({ ready: true, run: () => void started.push(id), ...api });
  const message = async () => {
    await movie.generate();
    return movie.screen.getState().message;
  };
  for (const id of ['opening', 'closing']) movie.reportsOf(id).onChange(footage(`/${id}.mp4`));
  say('opening');
  say('closing');
  // The chapters between the intro and the outro have neither footage nor an answer, and one such
  // chapter is enough to hold back the ones that are ready.
  expect(await message()).toBe('Chapters need to be ready or removed.');

  // Leaves only the two chapters with montage footage, so that later refusals come from the outro
  // alone.
  movie.changeChapters((chapters) => chapters.filter(({ flow }) => flow));
  missing.add('/closing.mp4');
  // Without its files it is not ready either.
  say('closing', { ready: false });
  expect(await message()).toBe('Outro: connect the drive with the original files.');
  // Now the chapter says it is ready, but its file is still away. The movie has to check the files
  // itself and not rely on the chapter's word.
  say('closing');
  // Expects exactly the two chapters left above and renames the second; with fewer it would empty
  // the list.
  const nameLast = (name: string) =>
    movie.changeChapters(([first, last]) => (first && last ? [first, { ...last, name }] : []));
  nameLast('חופה');
  expect(await message()).toBe('חופה: connect the drive with the original files.');
  nameLast('Outro');
  missing.clear();
  say('closing', { preflight: async () => false });
  expect(await message()).toBe('Outro: finish the chapter setup first.');
  say('closing', { preflight: undefined });
  // Everything is ready now, so this refusal shows that the project must be saved before a chapter
  // is started.
  isDiskFull = true;
  expect(await message()).toBe('Could not save the project. Please try again.');
  // Covers all refusals so far: the intro was ready each time, yet it was not started ahead of the
  // rest.
  expect(started).toEqual([]);

  isDiskFull = false;
  const fails = async () => Promise.reject(new Error('The service is busy.'));
  say('opening', { run: fails });
  await movie.generate();
  // Moves no time, but lets pending promises settle so that the rejected run can reach the
  // message.
  await vi.advanceTimersByTimeAsync(0);
  // One chapter that fails to start does not stop the other, and the message names the one it
  // belongs to.
  expect(started).toEqual(['closing']);
  expect(movie.screen.getState().message).toBe('Intro: The service is busy.');

  // A chapter that is already running is passed over, so pressing Generate twice does not start it
  // twice.
  movie.reportsOf('closing').onRunning(true);
  await movie.generate();
  expect(started).toEqual(['closing']);
});

test('a movie whose ceremony was removed opens without a look at it', () => {
  const chapters = [{ id: 'opening', name: 'Intro' }];
  // The chapter that was last open is no longer in the list. Its id must be dropped, even though a
  // ceremony result is still stored.
  const initial = { chapters, result: { cloud: true }, openChapterId: 'ceremony' };
  expect(openMovie(initial).record.getState().viewedChapterId).toBeNull();
});

test('what chapters lack, or failed at, is told until each of them has its film', async () => {
  const movie = openMovie();
  // The line shown is worked out from the screen's message, the record and the chapters' reports
  // together, so it can change without another press of Generate.
  const told = () =>
    messageNow(movie.screen.getState().message, movie.record.getState(), movie.reports.getState());
  movie.changeChapters((chapters) => chapters.slice(0, 1));
  movie.reportsOf('opening').onChange(footage('/opening.mp4'));
  await movie.generate();
  expect(told()).toBe('Chapters need to be ready or removed.');
  const api = { ready: false, run: () => {}, missing: 'a sound recorder' };
  movie.reportsOf('opening').onApi(api);
  expect(told()).toBe('Intro needs a sound recorder.');
  // With the stored message gone, what follows can only come from the chapter itself.
  movie.screen.setState({ message: '' });
  movie.reportsOf('opening').onChange({ flow: { runError: 'No connection.' } });
  movie.reportsOf('opening').onReport({ hasFailed: true });
  expect(told()).toBe('Intro: No connection.');
  // Nothing here takes the run error out of the chapter; the timeline with a clip is what silences
  // it.
  movie.reportsOf('opening').onReport({ timeline: { clips: [{}] } as MontageTimeline });
  expect(told()).toBe('');
});

test('Generate gives a drive up that does not answer, and nothing waits for it', async () => {
  const movie = openMovie();
  movie.changeChapters((chapters) => chapters.slice(0, 1));
  movie.reportsOf('opening').onChange(footage('/a.mp4'));
  movie.reportsOf('opening').onApi({ ready: true, run: () => {} });
  // A promise that never settles. Only a time limit in the movie can end the wait, and the files
  // then count as away.
  Object.assign(window.desktopBridge ?? {}, { checkFilesExist: () => new Promise(() => {}) });
  const generate = movie.generate();
  // Read before anything is awaited, so the flag has to be set in the same turn as the call.
  expect(movie.screen.getState().isStarting).toBe(true);
  await vi.runAllTimersAsync();
  await generate;
  expect(movie.screen.getState()).toMatchObject({
    ...{ isStarting: false, message: 'Intro: connect the drive with the original files.' },
  });
});

test('all uploads are one, which never goes back while chapters begin and end', () => {
  const { reportsOf, reports, uploadTotal } = openMovie();
  const tell = (id: string, uploadProgress: number | null, isRunning = true) => {
    reportsOf(id).onRunning(isRunning);
    reportsOf(id).onProgress({ pct: 0, stage: '', uploadProgress });
    return uploadTotal(reports.getState());
  };
  // The figures fit a mean in which a finished upload counts as 100. With 40 and 0 it would be 20,
  // and with 40 and 20 it would be 30, so 40 is held. Then 100 and 20 give 60, and 100 and 90 give
  // 95. The intro still counts after it stopped running, or the total would fall back to 20. It is
  // null once no upload is left.
  expect([
    tell('opening', 40),
    tell('closing', 0),
    tell('closing', 20),
    tell('opening', null),
    tell('opening', null, false),
    tell('closing', 90),
    tell('closing', null),
  ]).toEqual([40, 40, 40, 60, 60, 95, null]);
});

test('a chapter that was removed with its footage can be brought back to its place', () => {
  const movie = openMovie();
  const ids = () => movie.record.getState().chapters.map(({ id }) => id);
  const all = ids();
  movie.reportsOf('party').onChange({ multicam: { audioFile: '/party.wav' } });
  // Only the party has footage. The empty reception goes without an offer to undo, which is why a
  // single toast is expected.
  for (const id of ['reception', 'party']) removeChapter(movie, id);
  expect(ids()).toEqual(['opening', 'ceremony', 'closing']);
  const [undo, ...others] = useToastList.getState();
  expect(others).toEqual([]);
  undo?.action?.onClick?.();
  // A second click on the same toast must not bring the chapter in twice.
  undo?.action?.onClick?.();
  expect(ids()).toEqual(all.filter((id) => id !== 'reception'));
});

test.each([
  ['was left', false],
  ['was left and opened again', true],
])('a chapter is brought back into its movie that %s meanwhile', async (_what, isOpenAgain) => {
  const movie = openMovie();
  const close = movie.open();
  movie.reportsOf('party').onChange({ multicam: { audioFile: '/party.wav' } });
  removeChapter(movie, 'party');
  // Taken before the movie is left, so the handler still belongs to the first movie object and not
  // to the one opened later.
  const undo = useToastList.getState().at(-1)?.action?.onClick;
  close();
  await vi.advanceTimersByTimeAsync(1000);
  const { projectId } = movie;
  const initial = readMovie(saved.at(-1)?.zaze ?? {});
  const again = createMovie({ projectId, initial, storage, getUserId: () => 'usr_1' });
  // Without opening, the second movie stays idle and the chapter has to reach the disk through the
  // one that was left. When opened, it holds newer changes than the first movie knows of.
  const closeAgain = isOpenAgain ? again.open() : () => {};
  if (isOpenAgain) again.reportsOf('closing').onChange(footage('/outro.mp4'));
  undo?.();
  await vi.advanceTimersByTimeAsync(1000);
  const chapters = saved.at(-1)?.zaze.chapters ?? [];
  expect(chapters.find(({ id }) => id === 'party')?.live?.audioFile).toBe('/party.wav');
  // The outro added in the reopened movie must be there beside the party. Writing back the first
  // movie's older state would have lost it.
  expect(chapters.some(({ flow }) => flow?.files?.length)).toBe(isOpenAgain);
  closeAgain();
});

test('the footage of the highlights film comes into the chapters of its sections, once, and is no movie that was begun', async () => {
  const movie = openMovie();
  const close = movie.open();
  const files = [
    { path: '/dress.mp4', name: 'dress.mp4', tag: 'preparation', taggedAt: 1 },
    { path: '/dance.mp4', name: 'dance.mp4', tag: 'party', taggedAt: 1 },
  ];
  const sections = ['preparation', 'party'].map((id) => ({ id, label: id, start: 0, end: 1 }));
  const filesOf = (id: string) =>
    movie.record
      .getState()
      .chapters.find((chapter) => chapter.id === id)
      ?.flow?.files?.map(({ path }) => path);
  movie.adopt({ projectId: 'proj_1', files, sections });
  expect(filesOf('opening')).toEqual(['/dress.mp4']);
  // The same clips, tagged anew in the highlights film. Following them is no work done in this
  // movie, so nothing may be saved.
  const retagged = files.map((file) => ({ ...file, tag: 'preparation', taggedAt: 2 }));
  movie.adopt({ projectId: 'proj_1', files: retagged, sections });
  await vi.advanceTimersByTimeAsync(1000);
  expect(saved).toEqual([]);
  movie.reportsOf('opening').onChange({ flow: { files: [] } });
  // The user has emptied the intro. A new array with the same clips must not fill it again, since
  // footage already brought in once is not brought a second time.
  movie.adopt({ projectId: 'proj_1', files: [...files], sections });
  expect(filesOf('opening')).toEqual([]);
  // The movie is tied to the first highlights film whose footage it took, and another project does
  // not change that.
  movie.adopt({ projectId: 'proj_2', files: [{ path: '/other.mp4', name: '' }], sections });
  expect(movie.record.getState().sharedHighlightsId).toBe('proj_1');
  movie.reportsOf('opening').onChange(footage('/own.mp4'));
  await vi.advanceTimersByTimeAsync(1000);
  expect(saved).toHaveLength(1);
  close();
});

test('a movie takes no footage of the next wedding’s highlights, whose clips lie where its own lay', async () => {
  const clip = (name: string, bytes: number) => ({
    path: `/card/${name}`,
    name,
    tag: 'party',
    bytes,
  });
  const open = (bytes: number) => {
    const movie = openMovie({ chapters: [{ id: 'party', flow: { files: [clip('1.mp4', 1)] } }] });
    movie.adopt({ projectId: 'proj_1', files: [clip('1.mp4', bytes), clip('2.mp4', bytes)] });
    return movie.record.getState().library.files.length;
  };
  // The size tells the clips apart. With 1 byte the clip at the shared path is the movie's own and
  // both come in; with 2 bytes it is a different file under the same path, and then `2.mp4` is
  // refused as well.
  expect([open(1), open(2)]).toEqual([2, 0]);
});

test('a finished ceremony, a party and their recorders follow a folder that a film has found elsewhere', async () => {
  const at = (folder: string, name: string) => `/${folder}/${name}`;
  const cut = (folder: string, name: string) => ({
    cameras: [1, 2].map((camera) => ({
      ...{ id: `${camera}`, name: `${camera}` },
      role: camera === 1 ? ('primary' as const) : ('wide' as const),
      files: [at(folder, `${name}/${camera}.mp4`)],
    })),
    recorderFiles: [at(folder, `${name}/REC.WAV`)],
  });
  // The highlights film knows only the first party camera. The second camera, the recorders and
  // the whole ceremony must be found by way of it.
  const film = { path: at('day', 'Party/1.mp4'), name: '1.mp4', tag: 'party', duration: 700 };
  const result = { cloud: true, jobId: 'job_1', video: 'https://service/film.mp4' };
  const movie = openMovie({
    ...{ ...cut('day', 'Ceremony'), result },
    chapters: [{ id: 'party', name: 'Party', engine: 'multicam', multicam: cut('day', 'Party') }],
  });
  const close = movie.open();
  movie.adopt({ projectId: 'proj_day', files: [film], sections: [{ id: 'party' }] });
  await vi.advanceTimersByTimeAsync(100);

  for (const name of ['Ceremony/1.mp4', 'Ceremony/2.mp4', 'Ceremony/REC.WAV', 'Party/REC.WAV'])
    missing.add(at('day', name));
  for (const name of ['Party/1.mp4', 'Party/2.mp4']) missing.add(at('day', name));
  const found = { ...film, path: at('disk', 'Party/1.mp4') };
  // Notes just one move, from `/day/Party/1.mp4` to `/disk/Party/1.mp4`. From it the movie has to
  // conclude that `/day` became `/disk`, which also leads to the neighbouring `Ceremony` folder.
  const files = noteMoved([found], new Map([[film.path, found.path]]));
  movie.adopt({ projectId: 'proj_day', files, sections: [{ id: 'party' }] });
  await vi.advanceTimersByTimeAsync(100);
  const { ceremony, chapters } = movie.record.getState();
  // The finished film must survive the new paths, as the recordings are the same ones.
  expect(ceremony).toMatchObject({ ...cut('disk', 'Ceremony'), result });
  expect(chapters[0]?.multicam).toMatchObject(cut('disk', 'Party'));
  close();
});

test('a highlights film that has its footage where it lay before brings it no second time', async () => {
  const file = { path: '/day/1.mp4', name: '1.mp4', tag: 'party' };
  const moved = new Map([[file.path, '/disk/1.mp4']]);
  // The chapter's clip remembers that it came from `/day`. When the highlights film offers the
  // `/day` path again, that note is what shows it to be the same clip.
  const footage = noteMoved([{ ...file, path: '/disk/1.mp4' }], moved);
  const movie = openMovie({
    sharedHighlightsId: 'proj_1',
    chapters: [{ id: 'party', engine: 'live', live: { footage, files: ['/disk/1.mp4'] } }],
  });
  const close = movie.open();
  movie.adopt({ projectId: 'proj_1', files: [file], sections: [{ id: 'party' }] });
  await vi.advanceTimersByTimeAsync(100);
  expect(movie.record.getState().chapters[0]?.live?.files).toEqual(['/disk/1.mp4']);
  close();
});

test('whoever looks for the recordings of one chapter finds those of all', async () => {
  const day = (folder: string) => {
    const at = (name: string) => `/${folder}/${name}`;
    const [dance, ...clips] = [at('dance.mp4'), at('outro.mp4'), at('kiss.mp4')];
    const camera = { id: '1', name: '1', role: 'primary' as const, files: [at('CAM.mp4')] };
    return {
      ...{ cameras: [camera], recorderFiles: [at('REC.wav')], files: [dance, ...clips] },
      chapters: [
        { id: 'ceremony', engine: 'zaze' as const },
        { id: 'dance', engine: 'live' as const, live: { files: [dance] } },
        { id: 'closing', flow: { files: clips.map((path) => ({ path, name: path })) } },
      ],
    };
  };
  // `files` is only used to mark the clips as missing; the movie itself is opened from the rest.
  const { files, ...before } = day('drive');
  const after = day('disk');
  const movie = openMovie(before);
  const close = movie.open();
  // Closes the movie after more than nine calls, so that a movie answering its own news over and
  // over ends in a wrong count and not in an endless loop.
  const asked = vi.fn((_news: Relinked) => {
    // They would be found for ever.
    if (asked.mock.calls.length > 9) close();
  });
  const stop = relinked.subscribe(asked);
  for (const path of [...files, '/drive/CAM.mp4', '/drive/REC.wav']) missing.add(path);
  // Only two clips are reported as found. The outro, the camera and the recorder are left out on
  // purpose: the movie has to look for them in the new folder itself.
  const found = ['dance.mp4', 'kiss.mp4'];
  const moved = new Map(found.map((name) => [`/drive/${name}`, `/disk/${name}`]));
  relinked.setState({ moved });
  await vi.advanceTimersByTimeAsync(100);
  const { ceremony, chapters } = movie.record.getState();
  expect(ceremony).toMatchObject({ cameras: after.cameras, recorderFiles: after.recorderFiles });
  expect(chapters[1]?.live?.files).toEqual(['/disk/dance.mp4']);
  // Montages are films of their own, and hear of it.
  expect(asked.mock.lastCall?.[0].moved.get('/drive/outro.mp4')).toBe('/disk/outro.mp4');
  // One call is the news set above, the other is what the movie adds to it. A third would mean
  // that it reacts to its own answer.
  expect(asked).toHaveBeenCalledTimes(2);
  stop();
  close();
});

test('a movie notes what its recordings are known by, and follows them alone', async () => {
  const camera = { id: '1', name: '1', role: 'primary' as const, files: ['/party/CAM.mp4'] };
  // Taken out since the ceremony was cut, whose film still has it.
  const uploadedFiles = { job_1: { 'zaze-c2-f1-OUT.mp4': '/party/OUT.mp4' } };
  const recorderFiles = ['/party/REC.wav'];
  const movie = openMovie({ cameras: [camera], recorderFiles, uploadedFiles });
  let isCopied = false;
  Object.assign(window.desktopBridge ?? {}, {
    // Until `isCopied` is set the files exist but have no size, so there is nothing to know them
    // by. The size is the length of the path, 14 for each of the three.
    resolveMediaPaths: async (paths: string[]) =>
      paths.map((path) => ({ path, exists: true, ...(isCopied && { bytes: path.length }) })),
  });
  const close = movie.open();
  await vi.advanceTimersByTimeAsync(1000);
  expect(saved.at(-1)?.zaze.sources).toEqual({});
  isCopied = true;
  // Nothing changes in the movie meanwhile, so the sizes can only come from its asking again.
  await vi.advanceTimersByTimeAsync(5000);
  const { sources } = movie.record.getState();
  expect(sources).toEqual({
    '/party/CAM.mp4': { bytes: 14 },
    '/party/REC.wav': { bytes: 14 },
    '/party/OUT.mp4': { bytes: 14 },
  });
  expect(saved.at(-1)?.zaze.sources).toEqual(sources);
  // Another couple's camera was found, whose files were called alike.
  const moved = new Map(['CAM.mp4', 'REC.wav'].map((name) => [`/party/${name}`, `/disk/${name}`]));
  // The camera was found with 7 bytes but is known with 14, so it stays where it was. The recorder
  // comes without a mark and is followed, and its noted size moves along to the new path.
  relinked.setState({ moved, marks: new Map([['/party/CAM.mp4', { bytes: 7 }]]) });
  expect(movie.record.getState()).toMatchObject({
    sources: { '/party/CAM.mp4': { bytes: 14 }, '/disk/REC.wav': { bytes: 14 } },
    ceremony: { cameras: [camera], recorderFiles: ['/disk/REC.wav'] },
  });
  close();
});

test('clips that older versions doubled when their folder had moved stand once in a movie that opens', async () => {
  // Lengths run 700, 701, 702 by position, so the two clips called `1.mp4` in folders A and B stay
  // distinguishable. `more` comes last and can replace the length.
  const clips = (folder: string, names: string[], more: Partial<FootageFile> = {}) =>
    names.map((name, index): FootageFile => {
      const path = `/${folder}/${name}`;
      return { path, name, tag: 'party', duration: 700 + index, ...more };
    });
  const pathsOf = (files: FootageFile[] = []) => files.map(({ path }) => path);
  const names = ['A/1.mp4', 'B/1.mp4', 'B/2.mp4'];
  const [gone, there] = [clips('day', names), clips('disk', names)];
  // The next card has clips of the same names, as long as these: some cameras begin a file every minute.
  const other = clips('away', ['C/1.mp4', 'C/2.mp4', 'C/3.mp4'], { duration: 60, bytes: 1 });
  // Same names and same length as the clips in `away`, and only the size differs. They must not be
  // taken for the moved copies.
  const card = clips('card', ['C/1.mp4', 'C/2.mp4', 'C/3.mp4'], { duration: 60, bytes: 2 });
  for (const { path } of [...gone, ...other]) missing.add(path);
  const camera = (id: string, ...files: FootageFile[]) => ({
    ...{ id, name: id, role: 'wide' as const },
    files: pathsOf(files),
  });
  const [a, b, c] = gone as [FootageFile, FootageFile, FootageFile];
  // The found copy of the first clip had its tag removed by hand later on. When the doubles are
  // joined, this choice must win over the old clip's `party` tag.
  const untagged = { ...there[0], tag: null, tagTouched: true, taggedAt: 2 } as FootageFile;
  const footage = [...gone, ...other, untagged, ...there.slice(1), ...card];
  // The first two cameras point to the old folder, and the third holds the same clips at the new
  // one. After joining, the two named cameras have the new paths and the emptied third is gone.
  const cameras = [camera('a', a), camera('b', b, c), camera('shared_0', ...there)];
  const movie = openMovie({
    chapters: [
      { id: 'party', engine: 'multicam', multicam: { cameras } },
      { id: 'reception', engine: 'live', live: { footage, files: pathsOf(footage) } },
    ],
  });
  const close = movie.open();
  await vi.advanceTimersByTimeAsync(100);
  const [party, reception] = movie.record.getState().chapters;
  expect(party?.multicam?.cameras?.map(({ files }) => files)).toEqual([
    ['/disk/A/1.mp4'],
    ['/disk/B/1.mp4', '/disk/B/2.mp4'],
  ]);
  // The moved clips stand once, at the front. Those in `away` stay in the list although they are
  // missing, since the card's clips are not theirs.
  expect(reception?.live?.files).toEqual(pathsOf([...there, ...other, ...card]));
  expect(reception?.live?.footage?.map(({ tag }) => tag).indexOf(null)).toBe(0);
  close();
});

test('why an export failed is said while a chapter is cut on, until the movie has another film', async () => {
  Object.assign(window.desktopBridge ?? {}, {
    onFullMovieExportProgress: () => () => {},
    fullMovieReleaseFilms: async () => {},
  });
  const movie = openMovie({ chapters: [{ id: 'party', engine: 'party', name: 'Party' }] });
  const film = createWholeFilm(movie);
  const stop = film.follow();
  const { onChange, onApi } = movie.reportsOf('party');
  onApi({ ready: false, run: () => {} });
  onChange({ multicam: { runState: { status: 'processing', pct: 1 } } });
  await film.exportFilm();
  // Another percentage is a change to the chapter but no new film, so the reason must stay
  // readable. Only the result below clears it.
  onChange({ multicam: { runState: { status: 'processing', pct: 2 } } });
  expect(movie.screen.getState().message).toBe('Finish at least one chapter first.');
  const result = { cloud: true, jobId: 'job_1', video: 'https://service/film.mp4' };
  onChange({ multicam: { runState: { status: 'done' }, result } });
  expect(movie.screen.getState().message).toBe('');
  stop();
});

test('an export whose movie was left tells how far it is, and is not said to be of older chapters', async () => {
  let finish = () => {};
  let tell = (_news: { pct: number; projectId?: string }) => {};
  Object.assign(window.desktopBridge ?? {}, {
    fullMovieHoldFilm: async (film: string) => film,
    fullMovieReleaseFilms: async () => {},
    onFullMovieExportProgress: (hear: typeof tell) => {
      // Keeps the listener so that the test can send progress after the page has stopped
      // following.
      tell = hear;
      return () => {};
    },
    fullMovieExport: () =>
      new Promise((resolve) => {
        finish = () => resolve({ ok: true, file: '/whole.mp4' });
      }),
  });
  const movie = openMovie({ chapters: [{ id: 'closing', flow: { cloudJobId: 'job_1' } }] });
  const { onReport } = movie.reportsOf('closing');
  const timeline = { clips: [{}], round: 1 } as unknown as MontageTimeline;
  const findFullFilm = async () => ({ path: '/outro.mp4' });
  const monitor = { id: 'closing', name: 'Outro', findFullFilm };
  onReport({ api: null, timeline, monitor });
  const close = movie.open();
  const film = createWholeFilm(movie);
  const stop = film.follow();
  const exported = film.exportFilm();
  // Gives the export time to reach the bridge. Before that, `finish` is still the empty function
  // and would end nothing.
  await vi.advanceTimersByTimeAsync(100);
  close();
  // A chapter that leaves the page withdraws its timeline. That looks like a change to the film,
  // but must not make the running export count as outdated.
  onReport({ api: null, timeline: null, monitor: null });
  stop();
  tell({ pct: 40, projectId: movie.projectId });
  // Progress of another project reaches the same listener and has to be left out, so 40 stays.
  tell({ pct: 70, projectId: 'zaze_other' });
  expect(movieExports.getState()[movie.projectId]?.state.getState().pct).toBe(40);
  // Named before the export ends, because the toast takes the movie's name from the list of
  // projects.
  useProjectsAndJobs.setState({ projects: [{ id: movie.projectId, name: 'Maya & Tom' }] });
  finish();
  await exported;
  expect(useToastList.getState().at(-1)?.message).toBe(
    'The full movie of “Maya & Tom” is exported.',
  );
});

test.each<[string, FilmCopyResult]>([
  ['fails', { ok: false, error: 'The disk is full.' }],
  ['ends', { ok: true, file: '/whole.mp4' }],
])(
  'an export that %s once its movie was left and opened again says so there',
  async (_how, reply) => {
    let finish = (_reply: FilmCopyResult) => {};
    Object.assign(window.desktopBridge ?? {}, {
      fullMovieHoldFilm: async (film: string) => film,
      fullMovieReleaseFilms: async () => {},
      onFullMovieExportProgress: () => () => {},
      fullMovieExport: () =>
        new Promise((resolve) => {
          finish = resolve;
        }),
    });
    const chapters = [{ id: 'closing', flow: { cloudJobId: 'job_1' } }];
    // Called twice: first without an id, then with the id of the first movie. Both objects then
    // stand for the same project, and the second has to learn how the first one's export ended.
    const show = (projectId: string | null) => {
      const initial = { chapters };
      const movie = createMovie({ projectId, initial, storage, getUserId: () => 'usr_1' });
      const close = movie.open();
      const timeline = { clips: [{}], round: 1 } as unknown as MontageTimeline;
      const findFullFilm = async () => ({ path: '/outro.mp4' });
      const monitor = { id: 'closing', name: 'Outro', findFullFilm };
      movie.reportsOf('closing').onReport({ api: null, timeline, monitor });
      const film = createWholeFilm(movie);
      const stop = film.follow();
      return { movie, film, leave: () => [stop, close].map((end) => end()) };
    };
    const first = show(null);
    const exported = first.film.exportFilm();
    await vi.advanceTimersByTimeAsync(100);
    first.leave();

    // The second argument replaces the whole list, so the last check sees only toasts raised after
    // the movie was opened again.
    useToastList.setState([], true);
    const again = show(first.movie.projectId);
    finish(reply);
    await exported;
    const { phase, outPath } = again.film.state.getState();
    if (reply.ok) expect([phase, outPath]).toEqual(['done', '/whole.mp4']);
    else expect(again.movie.screen.getState().message).toBe('The disk is full.');
    // The open movie shows the outcome itself, so no toast may repeat it.
    expect(useToastList.getState()).toEqual([]);
    again.leave();
  },
);

test('whoever connects the drive again that an export missed is not asked for it any more', async () => {
  Object.assign(window.desktopBridge ?? {}, {
    // A film that is there has a second name for as long as the export lasts.
    fullMovieHoldFilm: async (film: string) => `/held${film}`,
    fullMovieReleaseFilms: async (films: string[]) => {
      // Once released, the second name `/held/outro.mp4` counts as missing for good. A watch that
      // waited for it would never see the drive come back.
      for (const film of films) missing.add(film);
    },
    onFullMovieExportProgress: () => () => {},
    fullMovieExport: async () => ({ ok: true, file: '/whole.mp4' }),
    resolveMediaPaths: async (paths: string[]) =>
      paths.map((path) => ({ path, exists: !missing.has(path) })),
  });
  const movie = openMovie({
    chapters: ['closing', 'opening'].map((id) => ({ id, flow: { cloudJobId: id } })),
  });
  const timeline = { clips: [{}], round: 1 } as unknown as MontageTimeline;
  const add = (id: string, film: FullFilm) => {
    const monitor = { id, name: id, findFullFilm: async () => film };
    movie.reportsOf(id).onReport({ api: null, timeline, monitor });
  };
  add('closing', { path: '/outro.mp4' });
  // The clip vanishes during the work, not before it, so the export has begun by the time it
  // fails.
  const make = () => {
    missing.add('/clip.mp4');
    return Promise.reject(new Error(SOURCES_AWAY));
  };
  add('opening', { sources: ['/clip.mp4'], make });
  await createWholeFilm(movie).exportFilm();
  // The clip is still away, so the message must not change, however often the drive is looked at.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(movie.screen.getState().message).toBe(SOURCES_AWAY);
  missing.delete('/clip.mp4');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(movie.screen.getState().message).toBe('The drive is back. Export again.');
});

test('recordings that their user added again where their folder lies now are in a ceremony once', async () => {
  const files = (folder: string) => [1, 2, 3].map((clip) => `/${folder}/A/${clip}.mp4`);
  // Name and length come from the path: `/day/A/1.mp4` gives `1.mp4` and 701, as does its copy in
  // `disk`. Matching pairs are what shows the clips to be the same.
  const footage = [...files('day'), ...files('disk')].map((path) => ({
    ...{ path, name: path.slice(-5), duration: 700 + Number(path.at(-5)) },
  }));
  for (const path of [...files('day'), '/day/REC.WAV']) missing.add(path);
  const paths = footage.map(({ path }) => path);
  const movie = openMovie({
    cameras: [{ id: 'a', name: 'A', role: 'primary', files: paths, footage }],
    recorderFiles: ['/day/REC.WAV', '/disk/REC.WAV'],
    chapters: [{ id: 'reception', engine: 'live', live: { footage, files: paths } }],
  });
  const close = movie.open();
  await vi.advanceTimersByTimeAsync(100);
  const { cameras, recorderFiles } = movie.record.getState().ceremony;
  // Both lists of the camera are checked, since paths and footage have to lose the same entries.
  expect(cameras[0]?.files).toEqual(files('disk'));
  expect(cameras[0]?.footage?.map(({ path }) => path)).toEqual(files('disk'));
  expect(recorderFiles).toEqual(['/disk/REC.WAV']);
  close();
});

test('work that ends after its movie was left, opened again and changed adds only what is its own', async () => {
  const movie = openMovie();
  const close = movie.open();
  // This host belongs to the first movie and is used again after that movie was closed, like an
  // export that outlasts its page.
  const exported = chapterHost(movie, 'party');
  exported.change({ recorderFiles: ['/party.wav'], audioFile: '/party.wav' });
  await vi.advanceTimersByTimeAsync(1000);
  close();

  const again = createMovie({
    ...{ projectId: movie.projectId, initial: readMovie(saved.at(-1)?.zaze ?? {}), storage },
    getUserId: () => 'usr_1',
  });
  const closeAgain = again.open();
  // A new chapter and a reversed order, neither of which the first movie knows of. Writing back
  // its own list would undo both.
  again.changeChapters((chapters) => [newChapter(), ...chapters.toReversed()]);
  await vi.advanceTimersByTimeAsync(1000);
  exported.change({ hdOutPath: '/Party.mp4' });
  // Not awaited, because the clock has to move first for the save to get through.
  void exported.save();
  await vi.advanceTimersByTimeAsync(1000);
  closeAgain();

  const { chapters = [] } = saved.at(-1)?.zaze ?? {};
  // Five chapters and the new one. The path must then be found in the party alone, so it was
  // placed by the chapter's id and not by its old position.
  expect(chapters).toHaveLength(6);
  expect(chapters.flatMap(({ id, live }) => (live?.hdOutPath ? id : []))).toEqual(['party']);
});
