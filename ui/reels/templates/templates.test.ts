/*
 * Drives the store behind the reel templates, and the player of their previews, through a faked
 * desktop bridge and cloud service. Most tests begin with openTemplates, which brings the store to
 * the point where a reel can be generated, then change the service's answers and move a fake clock
 * past the store's looks at the job, which come four seconds apart. What the user gets to know is
 * read from the store's state while the screen is shown, and from the toast list once it is
 * closed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ReelTemplate } from '../../../common/bridge/pipeline.ts';
import type { DesktopBridge } from '../../../common/bridge/table.ts';
import { testToken } from '../../../tests/support/application.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { line } from '../../service/request-while-heard.ts';
import { useSession } from '../../service/session.ts';
import { areUploadsUnderWay } from '../../service/uploads-under-way.ts';
import { playTemplate } from './play-template.ts';
import { createTemplates, progressText } from './templates.ts';

// Must come before a store is made: the pauses between two looks at a job run on the faked timers.
// The console is muted because generate logs its start and its failures.
beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ['log', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});
// Toasts live in a store shared by all tests here, so one left over would break the tests that
// expect an empty list.
afterEach(() => {
  useToastList.setState([], true);
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * Three videos are enough for a reel and two are too few, as a test below shows by leaving out the
 * first. Two of them share a file name in different folders.
 */
const FILES = ['/a/C1.MP4', '/b/C1.MP4', '/c.mp4'];

/** A screen with two templates and chosen footage for the first, and the service's job. */
const openTemplates = async (methods: Partial<DesktopBridge> = {}) => {
  const page = openCloudPage({
    reelsListTemplates: async () => ['a', 'b'].map((id) => ({ template_id: id, root: `/${id}` })),
    selectMedia: async () => ({ files: FILES, dirs: [] }),
    ...methods,
  });
  // Tests replace service.job while a reel runs; the answer reads it anew at each request, so the
  // next look sees the change.
  const service = { job: { status: 'processing', progress: 41.6 } as object };
  page.answers = ({ path }) => (path === '/jobs/job_1' ? service.job : undefined);
  const templates = createTemplates();
  const close = templates.show();
  // No time passes, but the pending promises settle, so the templates are loaded.
  await vi.advanceTimersByTimeAsync(0);
  // Selecting comes first, since choosing another card drops the footage.
  templates.select('a');
  await templates.chooseFootage();
  return { page, service, templates, close, shown: templates.state.getState };
};

test('a reel is followed to its film, and its card stays selected meanwhile', async () => {
  const { page, service, templates, shown } = await openTemplates();
  const made = templates.generate();
  // The first look comes after 4000 ms, so by 5000 there has been one; its progress of 41.6 is
  // shown as 42%.
  await vi.advanceTimersByTimeAsync(5000);
  expect(page.bodies('/jobs')[0].settings).toMatchObject({ mode: 'reel', reelTemplateId: 'a' });
  expect(shown().statusText).toBe('Creating reel… 42%');
  // Has no effect while a reel is made: the selection is still a further down.
  templates.select('b');
  // Done without a film address does not count as the end. The looks at 8 and 12 seconds both get
  // this answer, and the card goes on creating.
  service.job = { status: 'done' };
  await vi.advanceTimersByTimeAsync(8000);
  expect(shown()).toMatchObject({ status: 'creating', selectedId: 'a' });
  service.job = { status: 'done', resultUrl: 'http://localhost/reel.mp4' };
  await vi.advanceTimersByTimeAsync(4000);
  await made;
  expect(shown()).toMatchObject({ status: 'ready', resultUrl: 'http://localhost/reel.mp4' });
  // Selecting the finished card again keeps its film, while the other card clears film and
  // footage.
  templates.select('a');
  expect(shown().status).toBe('ready');
  templates.select('b');
  expect(shown()).toMatchObject({ status: 'idle', resultUrl: null, footage: null });
});

test.each([
  [{ status: 'cancelled' }, "We couldn't create this reel. Please try again."],
  [{ status: 'error', errorMessage: 'The clips are too short' }, 'The clips are too short'],
])('of %j the card tells, and the same footage can be tried again', async (job, message) => {
  const { service, templates, shown } = await openTemplates();
  // The cancelled job brings no message of its own, so the general one is shown; the other job's
  // errorMessage is passed on.
  service.job = job;
  const made = templates.generate();
  await vi.advanceTimersByTimeAsync(5000);
  await made;
  expect(shown()).toMatchObject({ status: 'error', error: message, footage: { files: FILES } });
});

test('too little footage is told before a job is made, until there is other footage', async () => {
  const selectMedia = vi.fn(async () => ({ files: FILES, dirs: [] }));
  // Used up by the choice that openTemplates makes; the later call falls back to all three files.
  selectMedia.mockResolvedValueOnce({ files: FILES.slice(1), dirs: [] });
  const { page, templates, shown } = await openTemplates({ selectMedia });
  await templates.generate();
  expect(shown().error).toBe('The selected footage has too few video files for a reel');
  // The refusal comes before any request, so no job is left behind in the service.
  expect(page.calls).toEqual([]);
  await templates.chooseFootage();
  expect(shown()).toMatchObject({ status: 'idle', error: null, footage: { files: FILES } });
});

test('who leaves the screen leaves the job to the service', async () => {
  const { page, templates, close, shown } = await openTemplates();
  const made = templates.generate();
  await vi.advanceTimersByTimeAsync(0);
  // From here on the store takes no more changes from the reel, which is why the status still
  // reads creating at the end, and the job is submitted but never looked up.
  close();
  await vi.advanceTimersByTimeAsync(20_000);
  await made;
  const paths = page.calls.map(({ path }) => path);
  expect([paths.includes('/jobs/job_1/submit'), paths.includes('/jobs/job_1')]).toEqual([
    true,
    false,
  ]);
  expect(shown().status).toBe('creating');
});

test('who leaves the screen hears elsewhere why the footage of a reel did not go up', async () => {
  const failure = { ok: false, code: 'disk_full', error: 'The disk is full.' } as const;
  const makeProxy = async () => failure;
  const { templates, close } = await openTemplates({ makeProxy });
  const made = templates.generate();
  // Closed before the failure arrives: with the screen open it would be told on the card and not
  // as a toast.
  close();
  await vi.advanceTimersByTimeAsync(60_000);
  await made;
  expect(useToastList.getState()).toMatchObject([
    { type: 'error', message: expect.stringMatching(/^The reel was not made: .*The disk is full/) },
  ]);
});

test('a reel whose user logs out while the service is away is not made for the next one', async () => {
  const { page, templates } = await openTemplates();
  // With each request answered by 503 the upload can neither go on nor fail, and it still counts
  // as under way when the user changes.
  page.answers = () => new Response(null, { status: 503 });
  const made = templates.generate();
  await vi.advanceTimersByTimeAsync(0);
  expect(areUploadsUnderWay()).toBe(true);
  const tokens = { access_token: testToken('usr_2'), refresh_token: 'r', token_type: 'bearer' };
  // Another user's token takes the place of the one the reel was begun with; the waiting upload
  // has to end by itself, without a further request to make a job.
  useSession.setState({ tokens });
  await vi.advanceTimersByTimeAsync(60_000);
  await made;
  expect(areUploadsUnderWay()).toBe(false);
  expect(useToastList.getState()).toEqual([]);
  expect(page.bodies('/jobs')).toHaveLength(1);
});

test('pictures follow the clock of music that begins late, and end with the preview', async () => {
  openCloudPage({ pathToFileUrl: async (path) => `media:${path}`, statFile: async () => null });
  const music = { paused: true, startsAt: 0 };
  vi.stubGlobal(
    'Audio',
    class {
      get paused() {
        return music.paused;
      }
      get currentTime() {
        return Math.max(0, performance.now() - music.startsAt) / 1000;
      }
      pause() {
        music.paused = true;
      }
      async play() {
        // The music claims to play at once, but its clock stands at 0 for the first 300 ms, as
        // with a slow start.
        Object.assign(music, { paused: false, startsAt: performance.now() + 300 });
      }
    },
  );
  const slots = [0, 1, 2.5, 4].map((start_seconds) => ({
    start_seconds,
    reference_frame: `${start_seconds}`,
  }));
  const template: ReelTemplate = { root: '/a', audio: '/music.m4a', slots };
  const shown: string[] = [];
  const stop = playTemplate(template, (picture) => shown.push(picture));
  // At 1280 ms the music is at 0.98 s. The slot at 1 s is still 0.02 s away, more than the 0.01 s
  // it may come early, so a player going by wall time would already have shown it.
  await vi.advanceTimersByTimeAsync(1280);
  expect(shown).toEqual(['media:0']);
  // Now 2810 ms have passed and the music is at 2.51 s, just beyond the third slot at 2.5 s.
  await vi.advanceTimersByTimeAsync(1530);
  expect(shown).toEqual(['media:0', 'media:1', 'media:2.5']);
  stop();
  // Long enough for the slot at 4 s, which must not appear after the stop.
  await vi.advanceTimersByTimeAsync(5000);
  expect([shown.length, music.paused]).toEqual([3, true]);
});

test.each([
  ['cancelled', () => ({ status: 'cancelled' })],
  ['deleted', () => new Response('{}', { status: 404 })],
])('a reel that is %s in Projects while it goes up is no failure', async (_how, job) => {
  const { page, templates, close } = await openTemplates();
  // The upload is refused with 409, and the job itself then tells that it was cancelled or is
  // gone.
  page.answers = ({ path }) => {
    if (path === '/jobs/job_1') return job();
    return path.endsWith('/upload-slot') ? new Response('{}', { status: 409 }) : undefined;
  };
  const made = templates.generate();
  // Failures become toasts only once the screen is left; with it open, the empty toast list would
  // prove nothing.
  close();
  await vi.advanceTimersByTimeAsync(60_000);
  await made;
  expect(useToastList.getState()).toEqual([]);
});

test('a reel says that it waits while the service is out of reach', async () => {
  const { page, service, templates, shown } = await openTemplates();
  // Not awaited, since this reel does not come to an end within the test.
  void templates.generate();
  await vi.advanceTimersByTimeAsync(5000);
  const text = () => progressText(shown(), line.getState());
  page.answers = () => new Response('{}', { status: 503 });
  // One look falls into this stretch and meets the 503. The status text in the store stays as it
  // was; the silent line hides it until an answer comes again.
  await vi.advanceTimersByTimeAsync(4000);
  expect(text()).toBe('Waiting for a connection…');
  page.answers = ({ path }) => (path === '/jobs/job_1' ? service.job : undefined);
  await vi.advanceTimersByTimeAsync(4000);
  expect(text()).toBe('Creating reel… 42%');
});
