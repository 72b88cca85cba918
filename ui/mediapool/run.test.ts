/*
 * Drives the making of a media-pool film from its start to its end, with a pretended desktop and a
 * pretended service around the real stores. Most cases open one project, start its film, change
 * what the service answers, and then let fake time pass until the watch has noticed. What came of
 * it is read in four places: the run store, the store of the open project, the project on the
 * pretended disk, and the calls the service received. The stores belong to their modules and
 * outlive a case, so subscriptions that a case opens are stopped at its end. The last case needs
 * none of this and steps the progress functions by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HdRenderRequest } from '../../common/bridge/renders.ts';
import type { DesktopBridge } from '../../common/bridge/table.ts';
import type { ProxyResult } from '../../common/bridge/uploads.ts';
import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import type { ServiceCall } from '../../tests/support/cloud-page.ts';
import { openMediaPoolPage } from '../../tests/support/media-pool-page.ts';
import { removeWithConsent } from '../../tests/support/remove-with-consent.ts';
import { useToastList } from '../kit/toasts.tsx';
import { refreshJobs, useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { areUploadsUnderWay } from '../service/uploads-under-way.ts';
import { pause } from '../shared/pause.ts';
import { cancelMediaPoolRun, leaveMediaPoolRun, startSectionsGenerate } from './generate.ts';
import { openMediaPool, useMediaPool } from './project.ts';
import {
  beginRun,
  clearRun,
  editMediaPool,
  endRun,
  takeEndedRuns,
  useMediaPoolRun,
} from './run.ts';
import { nextProgress, stageAt } from './run-progress.ts';
import { followNextFilm, forgetEndedJobs, watchAgain } from './watch-again.ts';

// Vitest lifts this call above the imports, so the modules under test already find the storage
// unavailable when they load.
vi.mock('../projects/storage/tovix-project-storage.ts', () => ({
  tovixProjectStorage: { available: false },
}));

// With fake timers the polls and time limits below move only when a case advances them, so minutes
// of waiting cost no real time.
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // `true` replaces the state instead of merging into it. The state is an array, and a merge would
  // leave a plain object on which `messages()` could not call `map`.
  useToastList.setState([], true);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * Both cards hold a file of the same name, as cameras write them, so only the whole path tells the
 * two clips apart.
 */
const CARDS: [string, string] = ['/Noa & Dan/card 1/C0001.MP4', '/Noa & Dan/card 2/C0001.MP4'];

/** A page with a tagged project of two cards, and a service whose job is as the test sets it. */
const openProject = (methods: Partial<DesktopBridge> = {}) => {
  // `methods` is spread last, so a case can replace these answers as well as add its own.
  const page = openMediaPoolPage({
    hdOutputPath: async () => ({ ok: true, outPath: '/hd.mp4', exists: false, wasMade: false }),
    fetchJson: async () => ({ ok: true, data: {} }),
    ...methods,
  });
  // The answers below read this object anew with each request. A case therefore changes the job,
  // or sets a status to refuse with, in the middle of a run, and the next request sees it. With
  // `refuses` at 0 the service answers normally.
  const service = { job: { status: 'processing', progress: 0 } as object, refuses: 0 };
  page.answers = ({ path, method }) => {
    // The refusal comes before the cancelling, so a refused cancel leaves the job as it was.
    if (service.refuses) return new Response('{}', { status: service.refuses });
    if (path === '/jobs/job_1/cancel') service.job = { status: 'cancelled' };
    const job = { jobId: 'job_1', name: 'Noa & Dan', settings: {}, ...service.job };
    if (path === '/jobs/job_1') return job;
    return path === '/jobs' && method === 'GET' ? [job] : undefined;
  };
  // The songs share a name too. Only the first clip has a shot count and only the second has
  // moments, so a setting that lands on the wrong clip shows.
  openMediaPool('proj_a', {
    mpClips: [
      { path: CARDS[0], name: 'C0001.MP4', tag: 'preparation', shotCount: 3 },
      { path: CARDS[1], name: 'C0001.MP4', tag: 'party', moments: [0, 10] },
    ],
    songPath: '/song.mp3',
    song2Path: '/other/song.mp3',
  });
  return { page, service };
};

/**
 * Takes the project from the disk and not from the store, so a case sees only what was really
 * written down before the project was opened again.
 */
const openAgain = ({ disk }: ReturnType<typeof openMediaPoolPage>) => {
  const project = disk.get('proj_a') as MediaPoolProject;
  openMediaPool('proj_a', project);
  watchAgain('proj_a', project);
};

const messages = () => useToastList.getState().map(({ message }) => message);
/**
 * `renderSpecUrl` is what leads on to the HD film; a case that wants the service's own film to
 * stay the result leaves it out.
 */
const film = { status: 'done', resultUrl: 'http://localhost/film.mp4', renderSpecUrl: 'plan' };

// Two clips and two songs go up, so four different names are expected, clips first and songs after
// them. The settings must speak of the files by these names, and the HD render must lead each name
// back to its own path.
test('clips of one name stay apart from the upload to the HD film', async () => {
  const renderFromSpec = vi.fn(async (_: HdRenderRequest) => {
    return { ok: true as const, outPath: '/hd.mp4', bytes: 2000, xmlPath: null };
  });
  const { page, service } = openProject({ renderFromSpec });
  await startSectionsGenerate();
  const { files, settings } = page.bodies('/jobs')[0];
  const names = files.map(({ filename }: { filename: string }) => filename);
  expect(new Set(names).size).toBe(4);
  expect(settings.sectionClips).toEqual({
    preparation: names.slice(0, 1),
    party: names.slice(1, 2),
  });
  expect(settings.shotCounts).toEqual({ [names[0]]: 3 });
  // The second clip's moments, 0 and 10, arrive as 5 and 15, under the name it was uploaded with.
  expect(settings.momentPicks).toEqual({ [names[1]]: [5, 15] });
  expect([settings.songFilename, settings.song2Filename]).toEqual(names.slice(2));

  service.job = film;
  // Five seconds are enough for the watch to ask again, find the job done and go through the HD
  // render.
  await vi.advanceTimersByTimeAsync(5000);
  const [first, second] = CARDS;
  // The next card may lie in their places by then.
  expect(renderFromSpec.mock.calls[0]?.[0]).toMatchObject({
    clipMap: { [names[0]]: first, [names[1]]: second },
    sources: { [first]: { bytes: 1000 }, [second]: { bytes: 1000 } },
  });
  expect(page.disk.get('proj_a')).toMatchObject({ cloudJobId: 'job_1', outputPath: '/hd.mp4' });
  expect(useMediaPoolRun.getState().status).toBe('done');
});

test('a film that is finished while Tovix is closed is there when its project is opened again', async () => {
  const { page, service } = openProject({
    renderFromSpec: async () => ({ ok: true, outPath: '/hd.mp4', bytes: 2000, xmlPath: null }),
  });
  await startSectionsGenerate();
  // Clearing the run stands for closing the program: the store forgets the job, and only the disk
  // still knows that a film is awaited.
  clearRun();
  await vi.advanceTimersByTimeAsync(5000);
  service.job = film;
  openAgain(page);
  await vi.advanceTimersByTimeAsync(5000);
  expect(page.disk.get('proj_a')).toMatchObject({ outputPath: '/hd.mp4' });
  // Now the finished film is on the disk, so opening the project once more must not start another
  // watch.
  clearRun();
  openAgain(page);
  expect(useMediaPoolRun.getState().status).toBe('idle');
});

// There is room for one run only. While proj_b holds it, opening proj_a must not push it out, and
// proj_a's job has to wait for its turn.
test('a project whose film waits for another’s end follows it then', async () => {
  const { page } = openProject();
  const stop = followNextFilm();
  await startSectionsGenerate();
  clearRun();
  beginRun('proj_b', 'Lia & Tom');
  openAgain(page);
  expect(useMediaPoolRun.getState().projectId).toBe('proj_b');
  // The next film is taken up from within this state change, which is why the expectation after it
  // needs no waiting.
  endRun('done');
  expect(useMediaPoolRun.getState()).toMatchObject({ projectId: 'proj_a', jobId: 'job_1' });
  stop();
});

// The run belongs to proj_b all along, so the film of proj_a cannot arrive through it. It comes
// with the refreshed list of jobs instead, and proj_b's upload goes on untouched.
test('a film that the service finishes while another’s footage goes up is shown in its project', async () => {
  const { page, service } = openProject();
  const stop = followNextFilm();
  await startSectionsGenerate();
  clearRun();
  beginRun('proj_b', 'Lia & Tom');
  openAgain(page);
  expect(useMediaPool.getState().showsResult).toBe(false);
  service.job = film;
  await refreshJobs();
  expect(useMediaPool.getState()).toMatchObject({
    ...{ id: 'proj_a', showsResult: true, cloudJobId: 'job_1', outputPath: film.resultUrl },
  });
  expect(useMediaPoolRun.getState()).toMatchObject({ status: 'processing', projectId: 'proj_b' });
  stop();
});

// Opening proj_b moves the watch from job_a to job_b. When job_b's film has been handed to its
// project, the run is free again and job_a is followed.
test('of two films that the service makes, the opened project’s is followed first, and both arrive', async () => {
  const { page } = openProject();
  // One subscription takes up the next awaited film, the other hands an ended run to the open
  // project and clears it. The case needs both.
  const stops = [followNextFilm(), takeEndedRuns()];
  const projects = ['a', 'b'].map((name) => ({
    ...{ id: `proj_${name}`, name, awaitedJobId: `job_${name}` },
    mpClips: [{ path: `/${name}.mp4`, name: `${name}.mp4` }],
  }));
  useProjectsAndJobs.setState({ projects });
  const done = new Set<string>();
  page.answers = ({ path }) => {
    const jobId = path.replace('/jobs/', '');
    const status = done.has(jobId) ? 'done' : 'processing';
    return { jobId, name: jobId, settings: {}, status, resultUrl: `http://localhost/${jobId}.mp4` };
  };
  for (const project of projects) {
    openMediaPool(project.id, project);
    watchAgain(project.id, project);
    expect(useMediaPoolRun.getState()).toMatchObject({
      status: 'processing',
      projectId: project.id,
      jobId: project.awaitedJobId,
    });
  }
  // Both jobs finish at the same moment, so the order in which the films arrive comes from the
  // watch alone.
  done.add('job_a').add('job_b');
  await vi.advanceTimersByTimeAsync(5000);
  expect(useMediaPool.getState()).toMatchObject({
    id: 'proj_b',
    showsResult: true,
    outputPath: 'http://localhost/job_b.mp4',
  });
  await vi.advanceTimersByTimeAsync(5000);
  // This run stays `done` and is not cleared, because proj_b is still the open project and an
  // ended run is handed only to its own.
  expect(useMediaPoolRun.getState()).toMatchObject({ status: 'done', projectId: 'proj_a' });
  expect(page.disk.get('proj_a')).toMatchObject({ outputPath: 'http://localhost/job_a.mp4' });
  for (const stop of stops) stop();
});

// Falls are found by comparing each recorded value with the one before it; the first is compared
// with 0 and so cannot count as one. The single fall lands on 30, where the upload ends and the
// service begins.
test('the bar falls once, to where the service begins, and the film of a failed render plays', async () => {
  const { service } = openProject({
    renderFromSpec: async () => ({ ok: false, code: 'render_failed', error: 'No disk' }),
  });
  const shown: number[] = [];
  const stop = useMediaPoolRun.subscribe(({ status, progress }) => {
    // Values are taken only while the run is processing. `endRun` puts the progress back to 0,
    // which would otherwise be recorded as a second fall.
    if (status === 'processing' && progress !== shown.at(-1)) shown.push(progress);
  });
  await startSectionsGenerate();
  await vi.advanceTimersByTimeAsync(60_000);
  // Half of the service's work sets the target to 30 + 0.5 × 65 = 62.5, well above the 33 that the
  // creep has reached after a minute.
  service.job = { status: 'processing', progress: 50 };
  await vi.advanceTimersByTimeAsync(20_000);
  service.job = film;
  await vi.advanceTimersByTimeAsync(5000);
  stop();
  const falls = shown.filter((progress, index) => progress < (shown[index - 1] ?? 0));
  expect(falls).toEqual([30]);
  // 96 is where the HD film begins. That render fails here, so the bar gets no further and the
  // film of the service is kept as the result.
  expect(shown.slice(-1)).toEqual([96]);
  expect(useMediaPool.getState().outputPath).toBe(film.resultUrl);
});

// A 503 says nothing about the job, so the run must stay and keep its job. Only an accepted cancel
// may clear it.
test('a film is cancelled only when the service says so', async () => {
  const { service } = openProject();
  await startSectionsGenerate();
  service.refuses = 503;
  await cancelMediaPoolRun({ isTrusted: true });
  expect(messages()).toEqual([
    'The job could not be cancelled. Check your connection and try again.',
  ]);
  expect(useMediaPoolRun.getState()).toMatchObject({ status: 'processing', jobId: 'job_1' });

  service.refuses = 0;
  // Two clicks in quick succession must lead to one message, not two. The slice after this skips
  // the message of the refused attempt.
  await Promise.all([
    cancelMediaPoolRun({ isTrusted: true }),
    cancelMediaPoolRun({ isTrusted: true }),
  ]);
  expect(messages().slice(1)).toEqual(['Cancelled']);
  expect(useMediaPoolRun.getState().status).toBe('idle');
  expect(useProjectsAndJobs.getState().jobs[0]?.status).toBe('cancelled');
});

// Here the service answers 404: the job is gone, so there is nothing left to cancel. Unlike a 503
// this counts as success, and the project on the disk must stop awaiting the job, or it would be
// followed again when opened.
test('a run can be ended whose job somebody has deleted, and is not awaited after that', async () => {
  const { page, service } = openProject();
  const stop = forgetEndedJobs();
  await startSectionsGenerate();
  expect(page.disk.get('proj_a')).toMatchObject({ awaitedJobId: 'job_1' });
  service.refuses = 404;
  await cancelMediaPoolRun({ isTrusted: true });
  expect(messages()).toEqual(['Cancelled']);
  expect(useMediaPoolRun.getState().status).toBe('idle');
  expect(page.disk.get('proj_a')).toMatchObject({ awaitedJobId: null });
  stop();
});

// Ten seconds of 503 are borne, since the service may come back. A 404 is final and ends the run
// as an error, so that the project can still tell why.
test('a run ends by itself when its job is deleted elsewhere', async () => {
  const { service } = openProject();
  await startSectionsGenerate();
  service.refuses = 503;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(useMediaPoolRun.getState().status).toBe('processing');
  service.refuses = 404;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(useMediaPoolRun.getState()).toMatchObject({
    status: 'error',
    error: 'Project was cancelled',
  });
});

test('a slow list of jobs is asked for once, however often the run is looked at', async () => {
  const { page } = openProject();
  // The earlier function is taken out first, so the new one can pass calls on to it without
  // calling itself.
  const { answers } = page;
  const isList = ({ path, method }: ServiceCall) => path === '/jobs' && method === 'GET';
  page.answers = async (call) => {
    // The list needs 12 of the 60 seconds, so the run is looked at both while the answer is
    // outstanding and after it has come.
    if (isList(call)) await pause(12_000);
    return answers(call);
  };
  await startSectionsGenerate();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(page.calls.filter(isList)).toHaveLength(1);
});

test('with a removed project its film goes that is being made', async () => {
  const { page } = openProject({ deleteProject: async (id) => page.disk.delete(id) });
  await startSectionsGenerate();
  // Another project is open when proj_a is removed, so the run must be found by its project and
  // not by what is on screen. proj_b is only opened, not saved, which is why the disk is empty in
  // the end.
  openMediaPool('proj_b', { mpClips: [{ path: '/b.mp4', name: 'b.mp4' }] });
  await removeWithConsent('proj_a');
  expect(useMediaPoolRun.getState().status).toBe('idle');
  const deleted = page.calls.filter(({ method }) => method === 'DELETE');
  expect(deleted.map(({ path }) => path)).toEqual(['/jobs/job_1']);
  expect([...page.disk.keys()]).toEqual([]);
});

test('an upload that is cancelled never becomes a film', async () => {
  // The promise hands out its `resolve` at once, so `finish` is already the real one when the
  // cancel calls it; the empty function only gives the variable a first value.
  let finish: (copy: ProxyResult) => void = () => {};
  const copy = new Promise<ProxyResult>((resolve) => {
    finish = resolve;
  });
  const { page } = openProject({
    makeProxy: () => copy,
    // The upload would end while the rest is being ended.
    cancelPipeline: async () => {
      finish({ ok: true, proxyPath: '/copy.mp4' });
      await vi.advanceTimersByTimeAsync(100);
      return false;
    },
  });
  const running = startSectionsGenerate();
  await vi.advanceTimersByTimeAsync(0);
  expect(useMediaPoolRun.getState().stage).toBe('Uploading');
  await cancelMediaPoolRun({ isTrusted: true });
  expect(messages()).toEqual(['Cancelled']);
  // The start has to run out first, or a late submit would be missing from the calls that are
  // checked.
  await running;
  const paths = page.calls.map(({ path }) => path);
  expect(paths).toContain('/jobs/job_1/cancel');
  expect(paths).not.toContain('/jobs/job_1/submit');
});

// `cloudJobId` belongs to the film that is there, `awaitedJobId` to the one being made. A
// cancelled run must leave the first alone, in the store and on the disk.
test('the film before one that is cancelled is still known by its own job', async () => {
  const { page } = openProject();
  const before = { cloudJobId: 'job_0', outputPath: '/film.mp4' };
  useMediaPool.setState(before);
  await startSectionsGenerate();
  await cancelMediaPoolRun({ isTrusted: true });
  expect(useMediaPool.getState()).toMatchObject(before);
  expect(page.disk.get('proj_a')).toMatchObject(before);
});

test('who signs out during an upload ends its job, and hears of it with the project', async () => {
  // The copy never ends, so the start never returns; that is why it is not awaited.
  const { page, service } = openProject({ makeProxy: () => new Promise(() => {}) });
  void startSectionsGenerate();
  await vi.advanceTimersByTimeAsync(0);
  expect(areUploadsUnderWay()).toBe(true);
  leaveMediaPoolRun();
  expect(areUploadsUnderWay()).toBe(false);
  expect(page.calls.at(-1)?.path).toBe('/jobs/job_1/cancel');
  // A cancelled job whose uploads were not complete is told as an interrupted upload when the
  // project is watched again.
  service.job = { status: 'cancelled', uploadsComplete: false };
  await vi.advanceTimersByTimeAsync(0);
  watchAgain('proj_a', page.disk.get('proj_a') as MediaPoolProject);
  await vi.advanceTimersByTimeAsync(5000);
  const failure = 'The upload was interrupted.';
  expect(useMediaPoolRun.getState().error).toBe(failure);
  expect(page.disk.get('proj_a')).toMatchObject({ failure });
});

// The service never answers, so no job id is known. While the run still lives, opening the project
// reports nothing; once the run is gone, nobody can finish that upload, and it is told as
// interrupted.
test('a film that was left before the service had made its job was interrupted, not one that is on its way', async () => {
  const { page } = openProject();
  page.answers = () => new Promise(() => {});
  void startSectionsGenerate();
  await vi.advanceTimersByTimeAsync(0);
  openAgain(page);
  expect(useMediaPool.getState().error).toBeNull();
  clearRun();
  openAgain(page);
  expect(useMediaPool.getState().error).toBe('The upload was interrupted.');
});

// The film has to be written to the project that the run names. The open proj_b must get neither
// its job nor its file.
test('a film that ends behind another project is not taken for that one’s', async () => {
  const { page, service } = openProject();
  await startSectionsGenerate();
  openMediaPool('proj_b', { mpClips: [{ path: '/b.mp4', name: 'b.mp4' }] });
  service.job = { ...film, renderSpecUrl: undefined };
  await vi.advanceTimersByTimeAsync(5000);
  expect(useMediaPool.getState()).toMatchObject({ cloudJobId: null, outputPath: null });
  expect(page.disk.get('proj_a')).toMatchObject({ outputPath: film.resultUrl });
});

// `beginRun` overwrites the ended run and `clearRun` empties it. Either way the reason survives
// only as the failure on the disk, and opening the project has to read it from there.
test.each([
  ['another was begun', () => beginRun('proj_b', 'Lia & Tom')],
  ['a start', clearRun],
])(
  'why a film was not made is told with its project until its user goes on, also after %s',
  async (_, goOn) => {
    const { page, service } = openProject();
    const stop = takeEndedRuns();
    await startSectionsGenerate();
    // With another project open, the ended run is not handed over at once but waits for proj_a.
    openMediaPool('proj_b', {});
    service.job = { status: 'error', errorMessage: 'The song could not be read.' };
    await vi.advanceTimersByTimeAsync(5000);
    goOn();
    openAgain(page);
    expect(useMediaPool.getState().error).toBe('The song could not be read.');
    // Going on to edit also removes the failure from the disk. That write is not awaited by
    // `editMediaPool`, so the timers are advanced by 0 to let it finish before the project is
    // opened again.
    editMediaPool();
    await vi.advanceTimersByTimeAsync(0);
    openAgain(page);
    expect(useMediaPool.getState().error).toBeNull();
    stop();
  },
);

// A missing clip alone is called a clip; together with songs they are files. Three names are told
// and the rest counted, so four missing files end in "and 1 more".
test.each([
  [[CARDS[0]], '1 clip is offline: C0001.MP4 — connect'],
  [
    [...CARDS, '/song.mp3', '/other/song.mp3'],
    '4 files are offline: C0001.MP4, C0001.MP4, song.mp3 and 1 more — connect',
  ],
])('nothing goes up while originals are away: %j', async (missing, told) => {
  const { page } = openProject({
    checkFilesExist: async (paths) => paths.map((path) => !missing.includes(path)),
  });
  await startSectionsGenerate();
  expect(messages()[0]).toContain(told);
  expect(page.calls).toEqual([]);
});

test('a project that is opened while the files of another are looked for is not made in its place', async () => {
  let find = () => {};
  const { page } = openProject({
    checkFilesExist: (paths) =>
      new Promise((resolve) => {
        find = () => resolve(paths.map(() => true));
      }),
  });
  const starting = startSectionsGenerate();
  // proj_b has a tagged clip and a song of its own, so it would have something to be made from if
  // the start went on with whatever is open.
  const mpClips = [{ path: '/b.mp4', name: 'b.mp4', tag: 'party' }];
  openMediaPool('proj_b', { mpClips, songPath: '/b.mp3' });
  // No time passes before this, so the start must already have asked for the files; otherwise the
  // empty function would run and the start would wait forever.
  find();
  await starting;
  expect(page.calls).toEqual([]);
  expect(useMediaPoolRun.getState().status).toBe('idle');
});

test('a drive that does not answer ends the wait for a film, and is named', async () => {
  const { page } = openProject({ checkFilesExist: () => new Promise(() => {}) });
  const starting = startSectionsGenerate();
  // The time has to be advanced before the start is awaited, because the limit on the wait runs on
  // the fake clock too. All four files then count as offline.
  await vi.advanceTimersByTimeAsync(60_000);
  await starting;
  expect(messages()[0]).toContain('4 files are offline');
  expect(page.calls).toEqual([]);
});

// With nothing served, time alone moves the target, from 30 up to 45 after 300 seconds. 45 is (45
// − 30) × 100 / 65, about 23 percent of the service's span, still below the 25 where "Analyzing"
// begins. "Starting" ends at 5 percent, which is 33.25 on the bar.
test('without news from the service the bar creeps to its place and waits there', () => {
  let shown = 30;
  const seen = new Set<string>();
  for (let seconds = 0; seconds < 1000; seconds += 0.12) {
    shown = nextProgress(shown, 0, seconds);
    seen.add(stageAt(shown));
  }
  expect(shown).toBeCloseTo(45);
  expect([...seen]).toEqual(['Starting', 'Scanning']);
});
