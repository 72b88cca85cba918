/*
 * Runs reels from pick to film against a page with a faked bridge. openReel adds two clips, a song
 * and five picks, and lets a test override bridge methods. Each change of the picker's state goes
 * to reels.keep; generate makes an order of that state and awaits runLocalReel. The tests then
 * look at the run, the toasts and the projects on page.disk. The reels in use are also held in
 * opened, so that they can be left after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CutReel, ReelRunRequest } from '../../../common/bridge/pipeline.ts';
import type { DesktopBridge } from '../../../common/bridge/table.ts';
import type { ReelProject } from '../../../common/projects/reel-project.ts';
import { openMediaPoolPage } from '../../../tests/support/media-pool-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { refreshProjects } from '../../projects/jobs/projects-and-jobs.ts';
import { EMPTY_REEL } from '../model/picks.ts';
import { createLocalReels, type LocalReels } from './local-reels.ts';
import { followMovedReels } from './moved-reels.ts';
import { createPicker, isShort, orderOf, whatIsLacking } from './picker.ts';

// Vitest lifts this above the imports, so the modules load with this storage already marked as
// unavailable.
vi.mock('../../projects/storage/tovix-project-storage.ts', () => ({
  tovixProjectStorage: { available: false },
}));

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The true replaces the whole state; merging an empty list would leave the toasts of the test
  // before.
  useToastList.setState([], true);
});
let opened: LocalReels | null = null;
afterEach(() => {
  // What still waits to be saved would be saved for the next test.
  opened?.leave();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * A run needs both code 0 and an output path to count as done; the failure cases below change one
 * at a time.
 */
const FILM: CutReel = { code: 0, outputPath: '/reel.mp4', cuts: [1.5] };
/**
 * Both files have the same name, so only their paths tell them apart.
 */
const CARDS = ['/card 1/C0001.MP4', '/card 2/C0001.MP4'];

/** A page with a reel of five picks from two cards, and the pipeline's side of it. */
const openReel = async (methods: Partial<DesktopBridge> = {}, cards = CARDS) => {
  // Does nothing until the page's listener is put in its place through onPipelineOutput.
  let tell = (_output: { type: 'stdout'; data: string }) => {};
  const runReel = vi.fn(async (_: ReelRunRequest) => FILM);
  const page = openMediaPoolPage({
    // More than 60 seconds, so each clip opens into parts and keys such as rc2@80 exist.
    getVideoDuration: async () => 95,
    selectAudioFiles: async () => ['/song.mp3'],
    onPipelineOutput: (hear) => {
      tell = hear;
      return () => {};
    },
    runReel,
    ...methods,
  });
  const reels = createLocalReels();
  opened = reels;
  const picker = createPicker(null);
  // Subscribed before the first clip is added, so that keep hears of every change from there on.
  picker.state.subscribe(reels.keep);
  picker.add(cards);
  await picker.chooseSong();
  // Clips are added with a duration of null and measured later; the parts picked next exist only
  // for a measured clip.
  await vi.waitUntil(() => picker.state.getState().clips.every(({ duration }) => duration));
  // Five is the fewest that a reel takes. The two cards are mixed, so the order of the picks
  // differs from that of the clips.
  for (const key of ['rc2@20', 'rc1@0', 'rc1@20', 'rc2@80', 'rc1@50']) picker.toggle(key);
  const generate = async () => {
    // Without an order nothing is run.
    const order = orderOf(picker.state.getState(), true);
    if (order) await reels.runLocalReel(order);
  };
  const progress = (text: string) => tell({ type: 'stdout', data: text });
  return {
    page,
    reels,
    picker,
    generate,
    runReel,
    progress,
    // A function, because the run is replaced while a test goes on and a value taken here would be
    // out of date.
    run: () => reels.state.getState().run,
  };
};

test('clips of equal names reach the pipeline apart, in the order of their picks', async () => {
  const { generate, runReel, reels, page } = await openReel();
  await generate();
  const [{ clips, starts }] = runReel.mock.calls[0] as [ReelRunRequest];
  expect(clips.map(({ path, start }) => `${path} ${start}`)).toEqual([
    ...['/card 2/C0001.MP4 20', '/card 1/C0001.MP4 0', '/card 1/C0001.MP4 20'],
    ...['/card 2/C0001.MP4 80', '/card 1/C0001.MP4 50'],
  ]);
  const names = clips.map(({ name }) => name);
  // Five picks carry two names, one for each file; the first and the fourth share one, as both
  // come from card 2.
  expect([new Set(names).size, names[0]]).toEqual([2, names[3]]);
  // Each name has a single start, that of its last pick: 80 for card 2, after 20, and 50 for card
  // 1, after 0 and 20.
  expect(starts).toEqual({ [names[0] ?? '']: 80, [names[1] ?? '']: 50 });

  // Made again, the reel stays one project, under the name that its user gave it.
  const [id] = [...page.disk.keys()];
  // Written straight to the disk, so the projects have to be refreshed before the new name is
  // known.
  page.disk.set(id ?? '', { ...page.disk.get(id ?? ''), name: 'Noa & Dan' });
  await refreshProjects();
  reels.edit();
  await generate();
  const saved = [...page.disk.values()].map(({ name, outputPath }) => [name, outputPath]);
  // A single entry shows that the second run wrote into the project of the first.
  expect(saved).toEqual([['Noa & Dan', FILM.outputPath]]);
});

test('a reel is made although it could not be saved', async () => {
  const { generate, run, reels, progress } = await openReel({
    saveProject: async () => {
      throw new Error('No space');
    },
    runReel: async () => {
      // The 140 percent told here must arrive as 100.
      progress('PROGRESS_PCT:140\nProcessing…');
      // Checked while runReel is still under way. Should this fail, runReel rejects and the run
      // ends in an error, which the status asked for below would reveal.
      expect(run()).toMatchObject({ status: 'processing', progress: 100 });
      return FILM;
    },
  });
  await generate();
  expect(run()).toMatchObject({ status: 'done', film: { path: '/reel.mp4' } });
  expect(reels.state.getState().projectId).toMatch(/^reel_/);
});

// The first two answer and share one message; the third rejects, and the words of its error have
// to reach the user.
test.each<[string, () => Promise<CutReel>, string]>([
  ['no film', async () => ({ ...FILM, outputPath: null }), 'Reel failed — check the log'],
  ['a failure', async () => ({ ...FILM, code: 1 }), 'Reel failed — check the log'],
  ['no pipeline', () => Promise.reject(new Error('Pipeline script not found')), 'Pipeline script'],
])('%s is told in words', async (_what, runReel, message) => {
  const { generate, run } = await openReel({ runReel });
  await generate();
  expect(run()).toMatchObject({ status: 'error', error: expect.stringContaining(message) });
});

test('a song that is away is named before anything begins', async () => {
  const { generate, runReel } = await openReel({
    checkFilesExist: async (paths) => paths.map((path) => path !== '/song.mp3'),
  });
  await generate();
  expect(useToastList.getState()[0]?.message).toContain('1 file is offline: song.mp3');
  expect(runReel).not.toHaveBeenCalled();
});

test('files whose folder was renamed are looked for from Generate, and followed by all reels', async () => {
  let folder = '/wedding';
  // Only the folder under its present name and the files in it exist, so assigning folder moves
  // all of them at once.
  const lies = (path: string) =>
    [folder, ...[...CARDS, '/song.mp3'].map((name) => folder + name)].includes(path);
  const { generate, reels, page, picker } = await openReel(
    {
      selectAudioFiles: async () => ['/wedding/song.mp3'],
      selectFolder: async () => '/Ana & Tom',
      checkFilesExist: async (paths) => paths.map(lies),
      probeDurations: async (paths) => ({
        ok: true,
        durationsByPath: Object.fromEntries(paths.map((path) => [path, 95])),
      }),
    },
    CARDS.map((card) => `/wedding${card}`),
  );
  const reel = picker.state.getState();
  // Waits until the reel is stored under its old paths, so that there is something on the disk to
  // follow the move.
  await vi.waitFor(() => expect([...page.disk.values()]).toMatchObject([{ reel }]));
  const other = { name: `Reel · 12.5.2026 · ${reel.length}s`, savedAt: '2026-05-12T10:00:00Z' };
  // A second project with the same clips and song, which is not the open one, shows that the move
  // reaches other reels too.
  page.disk.set('reel_other', { ...other, type: 'reel', reel });
  await refreshProjects();
  const stop = followMovedReels(reels);
  folder = '/Ana & Tom';
  await generate();
  // Generate has ended in a toast about the missing files. Its action starts the search, and
  // selectFolder answers with the new folder.
  useToastList.getState()[0]?.action?.onClick?.();
  const clips = CARDS.map((card) => ({ path: folder + card }));
  const moved = { songPath: '/Ana & Tom/song.mp3', clips };
  await vi.waitFor(() => expect(reels.state.getState().snapshot).toMatchObject(moved));
  await vi.waitFor(() => expect(page.disk.get('reel_other')).toMatchObject({ reel: moved }));
  // The paths changed, but the project keeps its name.
  expect(page.disk.get('reel_other')).toMatchObject({ name: other.name });
  stop();
});

test('another wedding’s clips in the places of a reel’s own are not cut into it', async () => {
  // The size of whatever lies at the paths at the moment.
  let lying = 7;
  const { generate, page, reels, runReel } = await openReel({
    resolveMediaPaths: async (paths) => paths.map((path) => ({ path, exists: true, bytes: lying })),
    // A path without a known size counts as found; one with a size only if it equals that of the
    // file lying there.
    checkFilesExist: async (paths, marks) =>
      paths.map((_path, at) => (marks?.[at]?.bytes ?? lying) === lying),
  });
  const stop = followMovedReels(reels);
  const stored = () => [...page.disk.values()].map((project) => (project as ReelProject).reel);
  // The size of 7 has to be stored first, or there would be nothing to compare the later files
  // with.
  await vi.waitFor(() => expect(stored()).toMatchObject([{ clips: [{ bytes: 7 }, { bytes: 7 }] }]));
  stop();
  // The paths stay the same, but 8 no longer fits the stored 7, so both clips count as away.
  lying = 8;
  await generate();
  expect(useToastList.getState()[0]?.message).toContain('2 clips are offline: C0001.MP4');
  expect(runReel).not.toHaveBeenCalled();
});

test('a reel whose files are found after another was opened is made, and the other stays open', async () => {
  const other = { ...EMPTY_REEL, songPath: '/other.mp3' };
  const { generate, reels, run, page } = await openReel({
    checkFilesExist: async (paths) => {
      // Opens the other reel in the middle of generate, while it waits to hear whether its files
      // exist.
      reels.open({ id: 'reel_other', reel: other });
      return paths.map(() => true);
    },
  });
  await generate();
  expect(reels.state.getState()).toMatchObject({ projectId: 'reel_other', snapshot: other });
  const [saved] = [...page.disk];
  // The run carries the id of the reel it was started for, not of the one now open, and the film
  // is saved there.
  expect(saved).toEqual([run()?.projectId, expect.objectContaining({ outputPath: '/reel.mp4' })]);
  expect(saved?.[1]).toMatchObject({ reel: { songPath: '/song.mp3' } });
});

test('a reel that is cancelled ends in the back-end, and what it still brings is dropped', async () => {
  let finish = (_made: CutReel) => {};
  const cancelPipeline = vi.fn(async () => true);
  const { generate, reels, run } = await openReel({
    cancelPipeline,
    runReel: () =>
      new Promise((resolve) => {
        // Keeps the promise's resolve, so that the test decides when the film arrives.
        finish = resolve;
      }),
  });
  const made = generate();
  await vi.waitUntil(() => run()?.status === 'processing');
  // Lets the steps already waiting run on, so that runReel has been called and finish holds its
  // resolve.
  await new Promise((resolve) => setTimeout(resolve));
  await reels.cancel();
  // The film comes after the cancelling and must not bring the run back.
  finish(FILM);
  await made;
  expect(cancelPipeline).toHaveBeenCalledWith('reels');
  expect([run(), useToastList.getState()[0]?.message]).toEqual([null, 'Cancelled']);
});

test('the last reel stays beside its picks when the next one is given up', async () => {
  const { generate, reels, run, runReel } = await openReel();
  await generate();
  reels.edit();
  // The second run gets a promise that never settles, so it is still processing when it is
  // cancelled.
  runReel.mockReturnValueOnce(new Promise(() => {}));
  void generate();
  await vi.waitUntil(() => run()?.status === 'processing');
  await reels.cancel();
  // Giving up the second run brings back the film of the first instead of leaving no run.
  expect(run()).toMatchObject({ status: 'done', film: { path: '/reel.mp4' }, isLeft: true });
});

test('a reel needs five picks and a song, and asks before clips come again', async () => {
  const { picker } = await openReel();
  const { state, toggle, setLength } = picker;
  // Five picks are enough to start, yet few for 45 seconds, for which clipsNeeded gives 28.
  expect([whatIsLacking(state.getState()), isShort(state.getState())]).toEqual([null, true]);
  state.setState({ songPath: null });
  expect(whatIsLacking(state.getState())).toBe('Choose a song');
  toggle('rc1@0');
  // Now both a pick and the song are lacking, and the picks are named first.
  expect(whatIsLacking(state.getState())).toBe('Pick at least 5 clips');
  // 30 seconds at 1.6 a clip make 18.75, rounded to 19, so this is just enough.
  const many = Array.from({ length: 19 }, (_, part) => `rc1@${part}`);
  state.setState({ picked: many });
  setLength(30);
  expect(isShort(state.getState())).toBe(false);
});

test('the picks of a reel are on the disk as they are made, and each reel keeps its own', async () => {
  const { page, reels, picker } = await openReel();
  const stored = () => [...page.disk.values()].map((project) => (project as ReelProject).reel);
  await vi.waitFor(() => expect(stored()).toEqual([picker.state.getState()]));
  expect(page.disk.has(reels.state.getState().projectId ?? '')).toBe(true);

  picker.toggle('rc1@80');
  // Taken before the next reel is opened, to compare with what the disk still holds of the first
  // one afterwards.
  const first = picker.state.getState();
  reels.open();
  const next = createPicker(null);
  next.state.subscribe(reels.keep);
  next.add(['/other.mp4']);
  // The new picks go into a second project, and the first keeps its last change, rc1@80.
  await vi.waitFor(() => expect(stored()).toEqual([first, next.state.getState()]));
});
