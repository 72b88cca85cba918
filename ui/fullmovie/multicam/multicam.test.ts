/*
 * Runs the multicam of a ceremony or a party against a faked desktop bridge and a faked service,
 * from the choice of files through upload and job list to film and timeline. openMulticam builds
 * the movie, its host and an opened multicam; list then plays the service's job list, which turns
 * a running cut into a finished or cancelled one. Many tests hold back an answer of the bridge, do
 * something in the meantime, and release it afterwards to check that the late answer does no harm.
 * The job list and the toasts are shared by the tests, so the jobs are emptied after each one and
 * a toast is looked up as the latest.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { CeremonyTimeline, ZazeHdProgress } from '../../../common/bridge/full-movie.ts';
import type { DesktopBridge } from '../../../common/bridge/table.ts';
import { pathOfAsked } from '../../../common/media/source.ts';
import type { FullMovieState } from '../../../common/projects/full-movie-project.ts';
import { type CloudPage, openCloudPage } from '../../../tests/support/cloud-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { tellRelinked } from '../../media/relinked.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import type { ProjectStorage } from '../../projects/storage/project-storage.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { areUploadsUnderWay } from '../../service/uploads-under-way.ts';
import { followMovedFiles } from '../moved-files.ts';
import { createMovie } from '../movie.ts';
import { createWholeFilm } from '../whole-film.ts';
import { giveUpCloudRuns } from './cloud-run.ts';
import { ceremonyHost, chapterHost } from './host.ts';
import { createMulticam, type Multicam } from './multicam.ts';

// The job store is global to the module: a job_1 left as done would finish the cut of the next
// test before it had begun.
afterEach(() => {
  useProjectsAndJobs.setState({ jobs: [] });
  vi.unstubAllGlobals();
});

const MINUTE = 60;

/** Minutes of the files that are there, by their paths. */
const openMulticam = (
  minutes: Record<string, number>,
  initial: FullMovieState = {},
  bridge: Partial<DesktopBridge> = {},
) => {
  // Stands in for a subscription to news: it takes a listener, tells it nothing, and returns a
  // function to unsubscribe.
  const hear = () => () => {};
  const page = openCloudPage({
    // The lengths are looked up at each call, so a test can change its minutes halfway. A path
    // that is not listed gives 0, which || turns into null, meaning that the length is unknown.
    inspectCeremonyFiles: async (paths) => ({
      ok: true,
      files: Object.fromEntries(
        paths.map((path) => [
          path,
          { duration: (minutes[path] ?? 0) * MINUTE || null, captureTime: null },
        ]),
      ),
    }),
    // The ending decides what a video is, in capitals: /P.JPG is refused, and /a.mp4 would be too.
    validateVideoFiles: async (paths) => ({
      validPaths: paths.filter((path) => path.endsWith('.MP4')),
      invalidPaths: paths.filter((path) => !path.endsWith('.MP4')),
    }),
    probeDurations: async () => ({ ok: true, durationsByPath: {} }),
    getCaptureTimes: async () => ({}),
    saveProject: async () => true,
    zazeCancel: async () => false,
    onZazeState: hear,
    onZazeHdProgress: hear,
    onFullMovieExportProgress: hear,
    fullMovieHoldFilm: async (film) => film,
    fullMovieReleaseFilms: async () => {},
    getZazeState: async () => ({ status: 'idle' }) as never,
    zazeHdStatus: async () => ({ active: false, pct: 0, jobId: null, outPath: null }),
    zazeCacheProxy: async () => ({ ok: false }),
    revealFile: async () => {},
    // Every file is there unless a test says otherwise; the spread below lets it replace this and
    // any other answer.
    checkFilesExist: async (paths) => paths.map(() => true),
    ...bridge,
  });
  // Gives the window listener functions that do nothing, for code that registers for window
  // events.
  Object.assign(window, { addEventListener: () => {}, removeEventListener: () => {} });
  const movie = createMovie({
    projectId: 'zaze_1',
    initial,
    getUserId: () => 'usr_1',
    storage: { writesOf: () => ({ request: async () => true }) } as unknown as ProjectStorage,
  });
  // Chapters in the initial state select the host of a chapter, which must then have the id
  // 'party'; without them the movie's own ceremony is used.
  const host = initial.chapters ? chapterHost(movie, 'party') : ceremonyHost(movie, 'ceremony');
  const multicam = createMulticam(host);
  const close = multicam.open();
  // cut is the getter and not a snapshot, so each cut() in a test reads the state of that moment.
  return { page, movie, multicam, close, cut: multicam.cut.getState };
};

/**
 * Lengths in minutes that pass the checks, the recorder with 30 being well above its minimum of
 * 10. The two files called A.MP4 lie in different folders, so a mix-up by name alone would show.
 */
const LONG = { '/1/A.MP4': 20, '/1/B.MP4': 20, '/2/A.MP4': 20, '/REC.WAV': 30 };

const camera = (id: string, ...files: string[]) => ({ id, name: id, role: 'wide' as const, files });

/**
 * Enough to start a run: two cameras with files and a recorder. /1/A.MP4 is listed in the footage
 * with the tag null and is not sent, while /1/B.MP4, which that list does not mention, is. Three
 * files therefore go up: /1/B.MP4, /2/A.MP4 and /REC.WAV.
 */
const READY: FullMovieState = {
  cameras: [
    {
      ...camera('a', '/1/A.MP4', '/1/B.MP4'),
      footage: [{ path: '/1/A.MP4', name: 'A.MP4', tag: null }],
    },
    camera('b', '/2/A.MP4'),
  ],
  recorderFiles: ['/REC.WAV'],
  audioFile: '/REC.WAV',
};

/**
 * Replaces the whole list by this single job, as a fresh answer of the service would; fields given
 * in an earlier call are gone unless they are repeated.
 */
const list = (job: Partial<CloudJob>) =>
  useProjectsAndJobs.setState({ jobs: [{ jobId: 'job_1', ...job } as CloudJob] });

/**
 * Counts what the service was asked to stop, which the state of the cut alone would not reveal.
 */
const cancels = ({ calls }: CloudPage) => calls.filter(({ path }) => path.endsWith('/cancel'));

// Each row holds the lengths in minutes, the files offered to the first camera, the message
// expected and the files kept. Lengths count together: 8 minutes alone are refused, 8 and 5 pass.
// The upper limit includes 60 itself, and an unknown length is no reason to refuse. A file of the
// other camera turns the whole selection away, whereas a picture is left out and the video beside
// it stays.
test.each<[string, Record<string, number>, string[], string, string[]]>([
  ['too short', { '/S.MP4': 8 }, ['/S.MP4'], 'Your files are too short for multicam.', []],
  [
    'short ones that are enough together',
    { '/S.MP4': 8, '/T.MP4': 5 },
    ['/S.MP4', '/T.MP4'],
    '',
    ['/S.MP4', '/T.MP4'],
  ],
  ['just an hour', { '/S.MP4': 60 }, ['/S.MP4'], '', ['/S.MP4']],
  ['more than an hour', { '/S.MP4': 60.1 }, ['/S.MP4'], 'Multicam supports up to 60 minutes.', []],
  ['of unknown length', {}, ['/S.MP4'], '', ['/S.MP4']],
  [
    'six',
    {},
    [1, 2, 3, 4, 5, 6].map((name) => `/${name}.MP4`),
    'You can select up to 5 files per camera.',
    [],
  ],
  [
    'another camera’s, and a new one',
    { '/S.MP4': 20 },
    ['/2/A.MP4', '/S.MP4'],
    'This file is already used by another camera.',
    [],
  ],
  [
    'a video and a picture',
    { '/S.MP4': 20 },
    ['/S.MP4', '/P.JPG'],
    'This file isn’t a video. Please choose a video file.',
    ['/S.MP4'],
  ],
])('files that are %s', async (_case, minutes, offered, message, kept) => {
  // The second camera already owns /2/A.MP4, which the row about another camera's file relies on.
  const { multicam, cut } = openMulticam(minutes, {
    cameras: [camera('a'), camera('b', '/2/A.MP4')],
  });
  await multicam.setup.addCameraFiles(0, offered);
  expect(multicam.setup.state.getState().cameraMessage).toBe(message);
  expect(cut().cameras[0]?.files).toEqual(kept);
});

// Both paths have a noted size of 7, but only A is in a camera. B is a leftover note, so adding it
// must ask for the size again and store the 9, while the note of A, still in use, stays at 7.
test('a card that is added by the path of one that was taken out is known by its own size', async () => {
  const { multicam, movie } = openMulticam(
    LONG,
    {
      cameras: [camera('a', '/1/A.MP4')],
      sources: { '/1/A.MP4': { bytes: 7 }, '/1/B.MP4': { bytes: 7 } },
    },
    {
      // A size is told to those who say what they know.
      resolveMediaPaths: async (paths, marks) =>
        paths.map((path, at) => ({ path, exists: true, ...(marks?.[at] && { bytes: 9 }) })),
    },
  );
  await multicam.setup.addCameraFiles(0, ['/1/A.MP4', '/1/B.MP4']);
  expect(movie.record.getState().sources).toEqual({
    '/1/A.MP4': { bytes: 7 },
    '/1/B.MP4': { bytes: 9 },
  });
});

// Both calls start before either has its answer. If one wrote back a list that it had read at its
// start, the file of the other would be lost; the order of the calls is kept as well.
test('two additions at once lose none of each other’s files', async () => {
  const { multicam, cut } = openMulticam(LONG);
  const { addCameraFiles } = multicam.setup;
  await Promise.all([addCameraFiles(0, ['/1/A.MP4']), addCameraFiles(0, ['/1/B.MP4'])]);
  expect(cut().cameras[0]?.files).toEqual(['/1/A.MP4', '/1/B.MP4']);
});

// Each check is held open until the test answers it, so that the two can be finished in reverse
// order.
test('files that are dropped on two cameras are told of at both until each has its own', async () => {
  const answers: (() => void)[] = [];
  const { multicam } = openMulticam(LONG, READY, {
    validateVideoFiles: (validPaths) =>
      new Promise((resolve) => {
        answers.push(() => resolve({ validPaths, invalidPaths: [] }));
      }),
  });
  const { addCameraFiles, state } = multicam.setup;
  // map starts both additions without waiting; only the promise of the second is kept, since the
  // first is never answered.
  const [, second] = ['/3/A.MP4', '/3/B.MP4'].map((path, index) => addCameraFiles(index, [path]));
  expect(state.getState().checkedIds).toEqual(['a', 'b']);
  // Camera b is answered first. Its id must leave the list while a stays there, and isChecking
  // must hold as long as one check is open.
  answers[1]?.();
  await second;
  expect(state.getState()).toMatchObject({ isChecking: true, checkedIds: ['a'] });
});

// Recorders are measured together and only when the run starts: 4 and 5 minutes make 9 and are
// refused, 4 and 6 make exactly 10 and pass. The join is not even tried while they are too short.
test('recorders too short together are taken, and refused at the start; several become one track', async () => {
  const minutes: Record<string, number> = { ...LONG, '/R1.WAV': 4, '/R2.WAV': 5 };
  const prepareCeremonyRecorders = vi.fn(
    async () => ({ ok: true, audioFile: '/JOINED.WAV' }) as const,
  );
  const { multicam, cut, page } = openMulticam(
    minutes,
    { cameras: READY.cameras },
    { prepareCeremonyRecorders },
  );
  const { setup } = multicam;
  await setup.addRecorderFiles(['/R1.WAV', '/R2.WAV']);
  expect(cut().recorderFiles).toHaveLength(2);
  await setup.generate();
  expect(setup.state.getState().recorderMessage).toBe(
    'Sound recorder must be at least 10 minutes.',
  );
  expect(prepareCeremonyRecorders).not.toHaveBeenCalled();

  // Takes effect at once, because the faked inspection reads this object again at the next start.
  minutes['/R2.WAV'] = 6;
  await setup.generate();
  // The two original recorders stay listed in the cut, while the joined track is kept beside them
  // as the audio file; that track is what goes up.
  expect(cut()).toMatchObject({
    recorderFiles: ['/R1.WAV', '/R2.WAV'],
    audioFile: '/JOINED.WAV',
    cloudJobId: 'job_1',
  });
  expect(page.puts).toContain('/JOINED.WAV');
});

// The report names the first thing that is lacking. With nothing chosen at all it names none,
// though the ceremony is still not ready.
test.each([
  ['nothing', { cameras: [camera('a'), camera('b')] }, null],
  ['one camera', { cameras: [camera('a', '/A.MP4'), camera('b')] }, 'files of another camera'],
  [
    'two cameras',
    { cameras: [camera('a', '/A.MP4'), camera('b', '/B.MP4')] },
    'a sound recorder or camera audio',
  ],
])('a ceremony of %s says what it needs', (_case, initial, missing) => {
  const { movie } = openMulticam({}, initial);
  expect(movie.reports.getState().ceremony?.api).toMatchObject({ ready: false, missing });
});

// The setup is changed after the run, and the export must not follow it. The files of a job are
// remembered under the names they were sent with, so the recorder is still handed over for the
// film after it was removed from the setup.
test('a film in full quality is made of the files that went up, whatever the setup says since', async () => {
  const zazeRenderHd = vi.fn(async () => ({ ok: true, outPath: '/HD #1.mp4' }) as const);
  const { multicam, movie, cut } = openMulticam(LONG, READY, {
    zazeRenderHd,
    // Returns the address itself as the data, which makes it visible below that the edit list and
    // the sync data each reach the right field.
    fetchJson: async (data) => ({ ok: true, data }),
    pathToFileUrl: async (path) => `media://${encodeURIComponent(path)}`,
  });
  expect(movie.reports.getState().ceremony?.api?.ready).toBe(true);
  await multicam.setup.generate();
  list({
    status: 'done',
    name: '14.06.2024 — Ceremony · 2 cameras',
    ...{ resultUrl: 'film', edlUrl: 'edl', syncUrl: 'sync' },
  });
  expect(cut()).toMatchObject({ phase: 'done', result: { video: 'film' } });

  // Going back to the files keeps the finished film: the cut is in setup, counts as outdated
  // because the recorder is gone, and can return to done.
  multicam.making.showFiles();
  multicam.setup.removeRecorder('/REC.WAV');
  // The list comes anew every few seconds: it must not take the setup away.
  list({ status: 'done', resultUrl: 'film', edlUrl: 'edl', syncUrl: 'sync' });
  expect(cut().phase).toBe('setup');
  expect(movie.reports.getState().ceremony?.api?.isOutdated).toBe(true);
  multicam.making.backToDone();
  await multicam.exports.exportFilm();
  // The sent names carry the numbers of camera and file, which keeps two files with the same name
  // apart. /1/B.MP4 is f1 because the file before it was left out of the upload.
  const aliases = {
    'zaze-c1-f1-B.MP4': '/1/B.MP4',
    'zaze-c2-f1-A.MP4': '/2/A.MP4',
    'zaze-recorder-REC.WAV': '/REC.WAV',
  };
  expect(zazeRenderHd).toHaveBeenCalledWith({
    ...{ edl: 'edl', sync: 'sync', title: '', jobId: 'job_1' },
    aliases,
    localFiles: Object.values(aliases),
  });
  // The address of the new film is found asynchronously, hence the wait. The # in its name must
  // arrive as %23, or the rest of the path would be read as a fragment.
  await vi.waitFor(() =>
    expect(movie.reports.getState().ceremony?.monitor).toMatchObject({
      videoUrl: expect.stringContaining('media://%2FHD%20%231.mp4'),
      exportLabel: 'SHOW',
    }),
  );
});

// Follows one export of the whole movie through two attempts, first with the drive away and then
// with it connected. All that the bridge is asked goes into one list, so the order of the steps is
// checked together with their content.
test('the whole movie has a cut in full quality, which is made first, and names the drive it needs', async () => {
  const asked: unknown[] = [];
  let isAway = true;
  const hearers = new Set<(news: ZazeHdProgress) => void>();
  // The original of the one clip that the edit list uses. The other uploaded name does not occur
  // in that list, so its path should not matter.
  const away = '/Volumes/Card 2/A.MP4';
  const { movie, cut } = openMulticam(
    LONG,
    {
      ...{ ...READY, cloudJobId: 'job_1', result: { cloud: true, jobId: 'job_1', video: 'film' } },
      uploadedFiles: { job_1: { 'zaze-c2-f1-A.MP4': away, 'not-in-the-cut.MP4': '/gone.MP4' } },
    },
    {
      fetchJson: async (data) => ({
        ok: true,
        data: data === 'edl' ? [{ src: 'zaze-c2-f1-A.MP4', in: 0, dur: 9 }] : {},
      }),
      checkFilesExist: async (paths) => paths.map((path) => !(isAway && path === away)),
      // The full film exists only after it was rendered, so the export cannot skip that step.
      isFilmThere: async ({ path }) => path === '/HD.mp4' && asked.includes('HD'),
      pathToFileUrl: async (path) => `media://localhost${path}`,
      zazeCacheProxy: async () => ({ ok: true, path: '/small.mp4' }),
      onZazeHdProgress: (hear) => {
        hearers.add(hear);
        return () => hearers.delete(hear);
      },
      // Reports 60 percent in the middle of the render and notes what the whole shows at that
      // moment. This refers to whole, which is declared further down; that works because the
      // render runs only after the declaration.
      zazeRenderHd: async ({ jobId }) => {
        asked.push('HD');
        for (const hear of hearers) hear({ jobId, phase: 'video', pct: 60 });
        asked.push(whole.state.getState().pct);
        return { ok: true, outPath: '/HD.mp4' };
      },
      fullMovieExport: async ({ films, file, isEarly, projectId }) => {
        asked.push(isEarly ? 'where to' : [films.map(({ path }) => path), file, projectId]);
        return { ok: true, file: '/whole.mp4' };
      },
    },
  );
  const whole = createWholeFilm(movie);
  list({ status: 'done', resultUrl: 'film', edlUrl: 'edl', syncUrl: 'sync' });
  // The export starts once the ceremony has something on the monitor, so that it finds a finished
  // chapter and not one still being set up.
  await vi.waitFor(() => expect(movie.reports.getState().ceremony?.monitor).toBeTruthy());
  await whole.exportFilm();
  expect(movie.screen.getState().message).toMatch('Connect “Card 2” with the original files of');
  isAway = false;
  await whole.exportFilm();
  expect(movie.screen.getState().message).toBe('');
  // "where to" stands here once for two attempts: the first stopped at the missing drive before it
  // asked for a place. The 30 is the 60 percent of the chapter's film as part of the whole, of
  // which it makes up half.
  expect(asked).toEqual(['where to', 'HD', 30, [['/HD.mp4'], '/whole.mp4', 'zaze_1']]);
  expect(cut().hdOutPath).toBe('/HD.mp4');
});

// The saved cut knows its job, but the list of jobs is empty, so the job's addresses must be
// fetched from the service. A small cached copy is at hand, and the test makes sure that it does
// not slip into the export or the timeline.
test('a cut that no list of jobs has yet is asked for; without an answer nothing smaller takes its place', async () => {
  const made: unknown[] = [];
  const result = { cloud: true, jobId: 'job_1', video: 'film' };
  const { page, movie, multicam } = openMulticam(
    LONG,
    { ...READY, cloudJobId: 'job_1', result },
    {
      fetchJson: async (data) => ({ ok: true, data }),
      isFilmThere: async () => false,
      pathToFileUrl: async (path) => `media://localhost${path}`,
      zazeCacheProxy: async () => ({ ok: true, path: '/small.mp4' }),
      zazeRenderHd: async () => ({ ok: true, outPath: '/HD.mp4' }),
      fullMovieExport: async ({ films, isEarly }) => {
        // The early call only asks for the place of the file, so its films do not count as made.
        if (!isEarly) made.push(...films.map(({ path }) => path));
        return { ok: true, file: '/whole.mp4' };
      },
      fullMovieOpenInEditor: async ({ chapters }) => {
        made.push(...chapters.map(({ kind }) => kind));
        return { ok: true, opened: true, file: '/whole.xml' };
      },
    },
  );
  const whole = createWholeFilm(movie);
  // Without this wait the small copy might not be there yet, and its absence from the result would
  // prove nothing.
  await vi.waitFor(() => expect(multicam.exports.state.getState().cachedPath).toBeTruthy());
  await vi.waitFor(() => expect(movie.reports.getState().ceremony?.monitor).toBeTruthy());
  // Tries the film and then the timeline and returns the message after each; the first has to be
  // read before the second attempt writes its own.
  const leave = async () => {
    await whole.exportFilm();
    const { message } = movie.screen.getState();
    await whole.openEditor('resolve');
    return [message, movie.screen.getState().message];
  };
  // First the service fails with 503: both ways out must say so and make nothing. Once it answers
  // with the job, the same two calls succeed with the full film and a live timeline.
  page.answers = () => new Response('{}', { status: 503 });
  const unheard = expect.stringContaining('The Tovix service can’t be reached now');
  expect(await leave()).toEqual([unheard, unheard]);
  expect(made).toEqual([]);
  page.answers = ({ path }) =>
    path === '/jobs/job_1' && { jobId: 'job_1', status: 'done', edlUrl: 'edl', syncUrl: 'sync' };
  expect(await leave()).toEqual(['', '']);
  expect(made).toEqual(['/HD.mp4', 'live']);
});

// The cancel falls into the wait between the choice of a place and the render. When the drive
// finally answers that the film is missing, which would normally lead to a render, the cancelled
// export must stop there.
test('an export that is cancelled while a sleeping drive is asked for its film renders none', async () => {
  const zazeRenderHd = vi.fn();
  let isPlaceKnown = false;
  let sleeping: (() => void) | undefined;
  const result = { cloud: true, jobId: 'job_1', video: 'film' };
  const { movie } = openMulticam(
    LONG,
    { ...READY, cloudJobId: 'job_1', result, hdOutPath: '/HD.mp4' },
    {
      zazeRenderHd,
      zazeRenderHdCancel: async () => ({ ok: true }),
      fullMovieExportCancel: async () => ({ ok: true }),
      fetchJson: async (data) => ({ ok: true, data }),
      // Questions before the place is known are answered at once, so the start of the movie is not
      // held up; the later one hangs until the test wakes it.
      isFilmThere: async () => {
        if (isPlaceKnown)
          await new Promise<void>((resolve) => {
            sleeping = resolve;
          });
        return false;
      },
      fullMovieExport: async () => {
        isPlaceKnown = true;
        return { ok: true, file: '/whole.mp4' };
      },
    },
  );
  const whole = createWholeFilm(movie);
  list({ status: 'done', resultUrl: 'film', edlUrl: 'edl', syncUrl: 'sync' });
  await vi.waitFor(() => expect(movie.reports.getState().ceremony?.monitor).toBeTruthy());
  const exporting = whole.exportFilm();
  // waitUntil returns the truthy value it waited for, here the function that lets the drive
  // answer. It is called only after the cancel, as the order is what is being tested.
  const wake = await vi.waitUntil(() => sleeping);
  whole.cancel();
  wake();
  await exporting;
  expect(zazeRenderHd).not.toHaveBeenCalled();
});

// The path of the original exists, but the file there is a different one. All three ways out are
// tried twice: with the foreign file each must ask for the drive and make nothing, with the right
// one each must go through.
test('another wedding’s recording in the place of a cut’s own comes into neither its film nor a timeline', async () => {
  const made: string[] = [];
  let lies = 'theirs';
  const { movie, multicam, cut } = openMulticam(
    LONG,
    {
      ...{ ...READY, cloudJobId: 'job_1', result: { cloud: true, jobId: 'job_1', video: 'film' } },
      uploadedFiles: { job_1: { 'zaze-c2-f1-A.MP4': '/2/A.MP4' } },
      sources: { '/2/A.MP4': { bytes: 70 } },
    },
    {
      fetchJson: async (data) => ({
        ok: true,
        data: data === 'edl' ? [{ src: 'zaze-c2-f1-A.MP4', in: 0, dur: 9 }] : {},
      }),
      // A foreign file is recognised only when the question carries the noted size of 70. Code
      // that asked by path alone would be told that all is well, and the test would then find
      // something made.
      resolveMediaPaths: async (paths, marks = []) =>
        paths.map((path, index) => {
          const isOther = lies === 'theirs' && marks[index]?.bytes === 70;
          return { path, exists: !isOther, ...(isOther && { isOther }) };
        }),
      isFilmThere: async () => false,
      zazeRenderHd: async () => {
        made.push('film');
        return { ok: true, outPath: '/HD.mp4' };
      },
      zazeBuildXml: async () => {
        made.push('timeline');
        return { ok: true, xmlPath: '/Ceremony.xml' } as CeremonyTimeline;
      },
      zazeOpenResolve: async ({ xmlPath: file }) => ({ ok: true, opened: true, file }),
      fullMovieOpenInEditor: async () => {
        made.push('whole timeline');
        return { ok: true, opened: true, file: '/whole.xml' };
      },
    },
  );
  const whole = createWholeFilm(movie);
  list({ status: 'done', resultUrl: 'film', edlUrl: 'edl', syncUrl: 'sync' });
  // Collects one message for each way out: the first two are written to the cut, the third to the
  // screen of the movie. A successful attempt has to leave an empty text, which the second round
  // checks.
  const leave = async () => {
    const told: string[] = [];
    await multicam.exports.exportFilm();
    told.push(cut().error);
    await multicam.exports.openEditor('resolve');
    told.push(cut().error);
    await whole.openEditor('resolve');
    return [...told, movie.screen.getState().message];
  };
  const away = 'Ceremony: connect the drive with the original files.';
  expect(await leave()).toEqual([away, away, expect.stringContaining(': connect the drive with')]);
  expect(made).toEqual([]);
  lies = 'its own';
  expect(await leave()).toEqual(['', '', '']);
  expect(made).toEqual(['film', 'timeline', 'whole timeline']);
});

// Whether a rendered film is still valid depends on the recordings it was made of. The faked check
// accepts /HD.mp4 only while a source under /theirs is named, so moving the file to /own makes the
// film count as absent and the monitor falls back to the film of the service.
test('a film that shows another wedding is not watched any more once its own recordings were found', async () => {
  const hearers = new Set<(news: ZazeHdProgress) => void>();
  const { movie, multicam } = openMulticam(
    LONG,
    {
      ...{ ...READY, cloudJobId: 'job_1', result: { cloud: true, jobId: 'job_1', video: 'film' } },
      ...{ uploadedFiles: { job_1: { 'A.MP4': '/theirs/A.MP4' } }, hdOutPath: '/HD.mp4' },
    },
    {
      pathToFileUrl: async (path) => `media://localhost${path}`,
      onZazeHdProgress: (hear) => {
        hearers.add(hear);
        return () => hearers.delete(hear);
      },
      isFilmThere: async ({ sources = [] }) =>
        sources.some((file) => pathOfAsked(file).startsWith('/theirs')),
    },
  );
  const exportLabel = () => movie.reports.getState().ceremony?.monitor?.exportLabel;
  await vi.waitFor(() => expect(exportLabel()).toBe('SHOW'));
  // The map from old to new path is what matters here: it must also reach the files remembered for
  // job_1, not just those of the camera.
  multicam.setup.setFootage(1, [], new Map([['/theirs/A.MP4', '/own/A.MP4']]));
  await vi.waitFor(() => expect(exportLabel()).toBe('EXPORT'));
  expect(movie.reports.getState().ceremony?.monitor?.videoUrl).toBe('film');
  // One that was begun before.
  for (const hear of hearers) hear({ jobId: 'job_1', phase: 'video', pct: 90 });
  await vi.waitFor(() => expect(exportLabel()).toBe('90%'));
  // A render begun with the old recordings still reports its end. The finished path must not bring
  // the label back to SHOW.
  for (const hear of hearers) hear({ jobId: 'job_1', phase: 'done', outPath: '/HD.mp4' });
  // Waits for any change away from 90% and only then compares, so a wrong label fails the test
  // instead of being waited out.
  await vi.waitFor(() => expect(exportLabel()).not.toBe('90%'));
  expect(exportLabel()).toBe('EXPORT');
});

// Goes through a whole life of a cut: it is made of the wrong files, finished, thrown back to
// setup when the right files are found, and brought back by the action in the toast.
test('a ceremony that was cut of another wedding’s files is cut anew once its own were found', async () => {
  const names = ['A.MP4', 'B.MP4', 'REC.WAV'];
  const { multicam, movie, cut } = openMulticam(
    { '/theirs/A.MP4': 20, '/theirs/B.MP4': 20, '/theirs/REC.WAV': 30 },
    {
      cameras: [camera('a', '/theirs/A.MP4'), camera('b', '/theirs/B.MP4')],
      ...{ recorderFiles: ['/theirs/REC.WAV'], audioFile: '/theirs/REC.WAV' },
      sources: Object.fromEntries(names.map((name) => [`/theirs/${name}`, { bytes: 70 }])),
    },
    {
      // Its user has taken the others, of 1000 bytes, for the ceremony's own.
      checkFilesExist: async (paths, marks = []) =>
        paths.map((path, at) => path.startsWith('/theirs') || marks[at]?.bytes !== 1000),
    },
  );
  // Must listen before the move is told below. It is stopped at the end, since it would otherwise
  // go on hearing moves told in other tests.
  const stop = followMovedFiles(movie.record);
  await multicam.setup.generate();
  list({ status: 'done', resultUrl: 'film', edlUrl: 'edl', syncUrl: 'sync' });
  // Leaves time for work that was started by the finished job, so that the move below meets a
  // settled cut.
  await new Promise((look) => setTimeout(look, 20));
  expect(cut()).toMatchObject({ phase: 'done', result: { video: 'film' } });

  // All three files move at once, from /theirs to /own under the same names. The film is dropped
  // because its sources changed, and the new paths leave the ceremony ready to run again.
  tellRelinked(new Map(names.map((name) => [`/theirs/${name}`, `/own/${name}`])));
  await vi.waitFor(() => expect(cut()).toMatchObject({ phase: 'setup', result: null }));
  expect(cut().cameras[0]?.files).toEqual(['/own/A.MP4']);
  expect(movie.reports.getState().ceremony?.api?.ready).toBe(true);
  // Whoever had exported his own recordings anew may still want it.
  useToastList.getState().at(-1)?.action?.onClick?.();
  await new Promise((look) => setTimeout(look, 20));
  expect(cut()).toMatchObject({ phase: 'done', result: { video: 'film' } });
  stop();
});

// The name of the chapter has to reach both steps, the building of the timeline and its opening in
// the editor, which is why it is expected twice.
test('the timeline of a party is not called a ceremony', async () => {
  const names: (string | undefined)[] = [];
  const film = { cloud: true, jobId: 'job_1', video: 'film' };
  const party = {
    ...{ id: 'party', name: 'Party', engine: 'multicam' as const },
    multicam: { ...READY, cloudJobId: 'job_1', result: film, runState: null },
  };
  const { multicam } = openMulticam(LONG, { chapters: [party] } as FullMovieState, {
    fetchJson: async (data) => ({ ok: true, data }),
    zazeBuildXml: async ({ label }) => {
      names.push(label);
      return { ok: true, xmlPath: '/Party.xml' } as CeremonyTimeline;
    },
    zazeOpenResolve: async ({ label, xmlPath: file }) => {
      names.push(label);
      return { ok: true, opened: true, file };
    },
  });
  list({ status: 'done', resultUrl: 'film', edlUrl: 'edl', syncUrl: 'sync' });
  await multicam.exports.openEditor('resolve');
  expect(names).toEqual(['Party', 'Party']);
});

// The build is held open after it has reported 40 percent and ends only through the cancel. Its
// answer then looks like a failure, but the user asked for it, so no error may remain on the cut.
test('a timeline that takes long tells how far it is, and is given up without a word', async () => {
  const film = { cloud: true, jobId: 'job_1', video: 'film' };
  // Replaced when the build starts; the cancel calls it to make the pending build answer.
  let end = () => {};
  const given: unknown[] = [];
  const { multicam, cut } = openMulticam(
    LONG,
    { ...READY, cloudJobId: 'job_1', result: film },
    {
      fetchJson: async (data) => ({ ok: true, data }),
      zazeBuildXml: ({ key }, onProgress) => {
        given.push(key);
        onProgress?.({ key, pct: 40 });
        return new Promise((resolve) => {
          end = () => resolve({ ok: false, error: 'This operation was aborted' });
        });
      },
      fullMovieTimelineCancel: async (key) => {
        given.push(key);
        end();
      },
    },
  );
  list({ status: 'done', resultUrl: 'film', edlUrl: 'edl', syncUrl: 'sync' });
  const { exports } = multicam;
  const opened = exports.openEditor('premiere');
  await vi.waitFor(() => expect(exports.state.getState().timelinePct).toBe(40));
  exports.cancelTimeline();
  await opened;
  // The cancel must name the same key the build was started with, or it would not reach that
  // build.
  expect(given[1]).toBe(given[0]);
  expect(exports.state.getState().isBuildingTimeline).toBe(false);
  expect(cut().error).toBe('');
});

// The whole state is compared with the one before the reset, so the undo has to restore cameras
// and recorders as well as the film.
test('a cut that was begun anew can be brought back', () => {
  const film = { cloud: true, jobId: 'job_1', video: 'film' };
  const { multicam, cut } = openMulticam(LONG, { ...READY, cloudJobId: 'job_1', result: film });
  const before = cut();
  multicam.making.reset();
  expect(cut()).toMatchObject({ phase: 'setup', result: null, recorderFiles: [] });
  useToastList.getState().at(-1)?.action?.onClick?.();
  expect(cut()).toEqual(before);
});

// The undo was offered by one movie object and is used when another one is open for the same
// project. The ceremony must land in the newer one without disturbing what was changed there: its
// chapters, cut down to two, stay two.
test('a cut comes back into its movie as that was opened again since', () => {
  const { multicam, movie, cut } = openMulticam(LONG, READY);
  const before = cut();
  multicam.making.reset();
  // Taken right after the reset, while it is surely the latest entry in a list that other toasts
  // also go into.
  const [undo] = useToastList.getState().slice(-1);
  const again = createMovie({ ...movie.account, projectId: movie.projectId, initial: {} });
  const close = again.open();
  again.changeChapters((chapters) => chapters.slice(0, 2));
  undo?.action?.onClick?.();
  expect(again.record.getState().ceremony).toEqual(before);
  expect(again.record.getState().chapters).toHaveLength(2);
  close();
});

// Undoing a reset while a new run is uploading has two duties: the old cut returns at once, and
// the new job is cancelled at the service. The last comparison makes sure that the end of the new
// run does not overwrite the restored cut.
test('a cut that comes back ends the one that was begun in its place', async () => {
  const film = { cloud: true, jobId: 'job_0', video: 'film' };
  const { page, multicam, movie, cut } = openMulticam(
    LONG,
    { ...READY, cloudJobId: 'job_0', result: film },
    { uploadToPresignedUrl: () => new Promise(() => {}) },
  );
  const before = cut();
  multicam.making.reset();
  const [undo] = useToastList.getState().slice(-1);
  // The reset emptied the setup, so the files are put back by hand to give the new run something
  // to send.
  movie.changeCeremony({ cameras: before.cameras, recorderFiles: before.recorderFiles });
  void multicam.setup.generate();
  // Preparation reaches 100 although the uploads never end, so the run is then certainly waiting
  // for them.
  await vi.waitFor(() => expect(cut().pct).toBe(100));
  undo?.action?.onClick?.();
  expect(cut()).toEqual(before);
  await vi.waitFor(() => expect(cancels(page)).toHaveLength(1));
  expect(cut()).toEqual(before);
});

// No job with an edit list is provided, so the timeline cannot be built. The phase must stay done,
// as an error phase would replace the finished film with the failure page.
test('a failed export is told beside the finished cut', async () => {
  const { multicam, cut } = openMulticam(LONG, {
    ...READY,
    cloudJobId: 'job_1',
    result: { cloud: true, jobId: 'job_1', video: 'film' },
  });
  await multicam.exports.openEditor('fcp');
  expect(cut()).toMatchObject({
    phase: 'done',
    error: 'This cut has no timeline data on the server',
  });
  expect(multicam.exports.state.getState().isBuildingTimeline).toBe(false);
});

// Both rows must end the job at the service, but they leave different states: a cancel clears the
// cut for a new start, while the loss of the account keeps the phase and the job id.
test.each<[string, (making: Multicam['making']) => unknown, object]>([
  [
    'is cancelled',
    (making) => making.cancel({ isTrusted: true }),
    { phase: 'setup', cloudJobId: null },
  ],
  // What was saved of it tells the next sign-in that it was interrupted.
  ['loses its account', () => giveUpCloudRuns(), { phase: 'running', cloudJobId: 'job_1' }],
])(
  'a run that %s while its footage goes up ends at the service, and is not taken up again',
  async (_how, end, left) => {
    const waiting: (() => void)[] = [];
    const { multicam, cut, page } = openMulticam(LONG, READY, {
      uploadToPresignedUrl: () =>
        new Promise((resolve) => {
          waiting.push(() => resolve({ ok: true }));
        }),
    });
    const run = multicam.setup.generate();
    // Three uploads hang at this point, one for each file that is sent. They are released only
    // after the run was ended, so their success arrives too late and must neither revive the run
    // nor leave an error.
    await vi.waitFor(() => expect(waiting).toHaveLength(3));
    await end(multicam.making);
    for (const send of waiting) send();
    await run;
    expect(cut()).toMatchObject({ ...left, error: '' });
    expect(cancels(page)).toHaveLength(1);
  },
);

// A failed upload leads to a cancel at the service, and the job list then reports the job as
// cancelled. That would normally put the cut back to setup and wipe out the reason of the failure.
test('an upload that failed says why, also once the service lists its job as cancelled', async () => {
  const { multicam, cut, page } = openMulticam(LONG, READY, {
    makeProxy: async () => ({ ok: false, code: 'source_unreadable', error: 'No such file' }),
  });
  let isListed = false;
  page.answers = async ({ path }) => {
    if (!path.endsWith('/cancel')) return;
    // Delays the answer by one timer turn, so that the cancelled job is listed while the cancel is
    // still on its way.
    await new Promise((soon) => setTimeout(soon));
    list({ status: 'cancelled' });
    isListed = true;
  };
  await multicam.setup.generate();
  // generate may return before the list has changed; comparing earlier would miss the very moment
  // the test is about.
  await vi.waitUntil(() => isListed);
  expect(cut()).toMatchObject({ phase: 'error', error: 'Unable to read the source files' });
});

// Joining happens before anything goes to the service, so the chapter has to count as running
// already and a cancel has to stop the join itself. A later join that fails by itself must, in
// contrast, be told to whoever started the run.
test('recorders that are joined keep their chapter busy, and are given up with it', async () => {
  const joins: string[] = [];
  let answer = (_reply: { ok: false; error: string }) => {};
  const { multicam, movie, cut, page } = openMulticam(
    LONG,
    { ...READY, recorderFiles: ['/REC.WAV', '/REC2.WAV'] },
    {
      prepareCeremonyRecorders: ({ key = '' }) => {
        joins.push(key);
        return new Promise((resolve) => {
          answer = resolve;
        });
      },
      cancelCeremonyRecorders: async (key) => {
        // Takes the key off the list, so an empty list at the end shows that the join was ended by
        // its own key. The answer 'killed' must not turn up as a message for the recorder.
        joins.splice(joins.indexOf(key), 1);
        answer({ ok: false, error: 'killed' });
      },
      // Gives every path 900 seconds, that is 15 minutes, because /REC2.WAV has no length in LONG.
      inspectCeremonyFiles: async (paths) => ({
        ok: true,
        files: Object.fromEntries(
          paths.map((path) => [path, { duration: 900, captureTime: null }]),
        ),
      }),
    },
  );
  const report = () => movie.reports.getState().ceremony;
  const run = report()?.api?.run();
  await vi.waitFor(() => expect(joins).toHaveLength(1));
  expect(report()?.isRunning).toBe(true);
  await multicam.making.cancel({ isTrusted: true });
  await run;
  expect(joins).toEqual([]);
  expect(cut().phase).toBe('setup');
  expect(multicam.setup.state.getState().recorderMessage).toBe('');
  expect(page.calls).toEqual([]);

  const again = report()?.api?.run();
  await vi.waitFor(() => expect(joins).toHaveLength(1));
  // This time the join fails without a cancel. The run rejects with the same words, since a
  // message on a closed card would go unread, and the ceremony stays ready for another try.
  answer({ ok: false, error: 'No camera covers the change.' });
  // The chapter's card may be closed.
  await expect(again).rejects.toThrow('No camera covers the change.');
  expect(report()?.api?.ready).toBe(true);
});

// Two runs overlap at their save: the first is cancelled there and the second begun before any
// save was answered. When all saves succeed, the first must notice that it was given up and send
// no job.
test('a run that is begun anew while the cancelled one still waits for its save is sent once', async () => {
  const saves: (() => void)[] = [];
  const { multicam, page, cut } = openMulticam(LONG, READY, {
    saveProject: () =>
      new Promise((resolve) => {
        saves.push(() => resolve(true));
      }),
  });
  const runs = [multicam.setup.generate()];
  await vi.waitFor(() => expect(saves).not.toHaveLength(0));
  await multicam.making.cancel({ isTrusted: true });
  // Remembered so that the next wait ends only when the second run has reached a save of its own.
  const before = saves.length;
  runs.push(multicam.setup.generate());
  await vi.waitFor(() => expect(saves.length).toBeGreaterThan(before));
  // Answers again and again, because a run may save more than once and each new save would
  // otherwise hang. splice empties the list, so none is answered twice.
  const settle = setInterval(() => {
    for (const save of saves.splice(0)) save();
  }, 1);
  await Promise.all(runs);
  clearInterval(settle);
  expect(cut().cloudJobId).toBe('job_1');
  // Calls without a body are left out, which leaves those that create a job.
  expect(page.bodies('/jobs').filter(Boolean)).toHaveLength(1);
});

// A new run with a changed ambience is cancelled during its upload. The cut may then be started
// again and is marked outdated, because its setup differs from that of the old film, and the old
// film with its job_0 is still there to go back to.
test('the cut of before is there again, and can be made anew, when its successor is given up', async () => {
  const film = { cloud: true, jobId: 'job_0', video: 'film' };
  const { multicam, movie, cut } = openMulticam(
    LONG,
    { ...READY, cloudJobId: 'job_0', result: film },
    { uploadToPresignedUrl: () => new Promise(() => {}) },
  );
  multicam.making.showFiles();
  multicam.setup.setAmbience('b');
  void multicam.setup.generate();
  await vi.waitFor(() => expect(cut().pct).toBe(100));
  await multicam.making.cancel({ isTrusted: true });
  expect(movie.reports.getState().ceremony?.api).toMatchObject({ ready: true, isOutdated: true });
  multicam.making.backToDone();
  expect(cut()).toMatchObject({ phase: 'done', result: film, cloudJobId: 'job_0' });
});

// Whether the film is outdated is decided by comparing the files, not by noting that something was
// changed. With only A.MP4 tagged, B.MP4 is missing and the film is outdated; with both tagged it
// is current again, although the camera began with B before A and the footage is now given as A,
// B.
test('a clip that is taken out of a camera and put back leaves the finished cut as good as it was', () => {
  const cameras = [camera('a', '/1/B.MP4', '/1/A.MP4'), camera('b', '/2/A.MP4')];
  const film = { cloud: true, jobId: 'job_1', video: 'film' };
  const { multicam } = openMulticam(LONG, { ...READY, cameras, cloudJobId: 'job_1', result: film });
  const { making, setup } = multicam;
  // Sets the footage of the first camera with one tag for each file in turn; a tag left out
  // becomes null, which takes that file out of the cut.
  const put = (...tags: (string | null)[]) => {
    const footage = ['A.MP4', 'B.MP4'].map((name, at) => ({
      ...{ path: `/1/${name}`, name, tag: tags[at] ?? null },
    }));
    setup.setFootage(0, footage, new Map());
  };
  making.showFiles();
  put('ceremony');
  expect(making.isOutdated()).toBe(true);
  put('ceremony', 'ceremony');
  expect(making.isOutdated()).toBe(false);
});

// The export first loads the edit list and the sync data, which are the two answers held back
// here. The cancel shows idle at once, and when both answers arrive afterwards the render must not
// start.
test('a film that is cancelled before its cut list is there is not made', async () => {
  const film = { cloud: true, jobId: 'job_1', video: 'film' };
  const zazeRenderHd = vi.fn();
  const answers: (() => void)[] = [];
  const { multicam } = openMulticam(
    LONG,
    { ...READY, cloudJobId: 'job_1', result: film },
    {
      zazeRenderHd,
      zazeRenderHdCancel: async () => ({ ok: true }),
      fetchJson: (data) =>
        new Promise((resolve) => {
          answers.push(() => resolve({ ok: true, data }));
        }),
    },
  );
  list({ status: 'done', resultUrl: 'film', edlUrl: 'edl', syncUrl: 'sync' });
  const exporting = multicam.exports.exportFilm();
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  await multicam.exports.cancelFilm();
  expect(multicam.exports.state.getState().hd.phase).toBe('idle');
  for (const answer of answers) answer();
  await exporting;
  expect(zazeRenderHd).not.toHaveBeenCalled();
});

// The same failure is produced twice. With the card in view the toast stays away; with the card
// out of sight it has to appear, as the user would not learn of the failure otherwise.
test('why a film was not exported is said elsewhere once its card is closed', async () => {
  const film = { cloud: true, jobId: 'job_1', video: 'film' };
  const { multicam } = openMulticam(
    LONG,
    { ...READY, cloudJobId: 'job_1', result: film },
    {
      zazeRenderHd: async () => ({ ok: false, error: 'The disk is full.' }),
      fetchJson: async (data) => ({ ok: true, data }),
    },
  );
  list({ status: 'done', resultUrl: 'film', edlUrl: 'edl', syncUrl: 'sync' });
  const isTold = () =>
    useToastList
      .getState()
      .some(({ message }) => `${message}`.endsWith('not exported: The disk is full.'));
  // The seen case must come first: a toast from the unseen one would stay in the list and spoil
  // the check for its absence.
  multicam.exports.see(true);
  await multicam.exports.exportFilm();
  expect(isTold()).toBe(false);
  multicam.exports.see(false);
  await multicam.exports.exportFilm();
  expect(isTold()).toBe(true);
});

// The chapter is closed in the middle of its upload and the same project is opened as a new movie.
// The run belongs to neither screen: it goes on, the new cut is found running, and the job id
// arrives there while the closed one is not led on to the queue.
test('footage goes on while another movie is open, and its chapter finds it again', async () => {
  const waiting: (() => void)[] = [];
  const party = {
    ...{ id: 'party', name: 'Party', engine: 'multicam' as const },
    multicam: { ...READY, runState: null },
  };
  const bridge: Partial<DesktopBridge> = {
    uploadToPresignedUrl: () =>
      new Promise((resolve) => {
        waiting.push(() => resolve({ ok: true }));
      }),
  };
  const first = openMulticam(LONG, { chapters: [party] } as FullMovieState, bridge);
  const run = first.multicam.setup.generate();
  await vi.waitFor(() => expect(waiting).toHaveLength(3));
  // Closes only the multicam; the three uploads stay open and are answered after the second one is
  // there.
  first.close();

  const { cut } = openMulticam(LONG, { chapters: [party] } as FullMovieState, bridge);
  expect(cut().phase).toBe('running');
  // Whoever logs out hears that it ends.
  expect(areUploadsUnderWay()).toBe(true);
  for (const send of waiting) send();
  await run;
  await vi.waitFor(() => expect(cut().cloudJobId).toBe('job_1'));
  expect(first.cut().stage).not.toMatch('Queued');
  // The new chapter also follows the job list for a run it did not start itself, so a cancelled
  // job puts it back to setup.
  list({ status: 'cancelled' });
  expect(cut()).toMatchObject({ phase: 'setup', cloudJobId: null });
});
