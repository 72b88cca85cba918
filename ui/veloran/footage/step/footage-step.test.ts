/*
 * Runs the footage step against a desktop made of stubs: folders held in memory, and durations
 * read from the file names. `openStep` builds the film's store, the footage and the step, and
 * returns them with spies and short readers for paths and status. Several tests start an addition
 * without awaiting it, then cancel, leave or change the film before they await it; the order of
 * those lines is what they test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../../common/films/flow.ts';
import type { FootageFile } from '../../../../common/films/footage.ts';
import type { ProjectRecord } from '../../../../common/projects/highlights-project.ts';
import { openCloudPage } from '../../../../tests/support/cloud-page.ts';
import { restoreFilm } from '../../../film/record.ts';
import { createFootage } from '../footage.ts';
import { createFootageStep } from './footage-step.ts';

afterEach(() => vi.unstubAllGlobals());

const HOUR = 3600;

/** The files' names say how long they are. */
const lengthOf = (path: string): number => Number(/(\d+(\.\d+)?)s/.exec(path)?.[1] ?? 0);

const CARD = '/day/Camera A/Card 1/PRIVATE/AVCHD/BDMV/STREAM';
/** A day and the folders on the way to the clips of one of its cards. */
const FOLDERS: Record<string, string[]> = {
  '/day': ['9s.mp4', 'Camera A'],
  [CARD]: ['8s.mts'],
  '/plans': [],
};
// Climbs from the card's innermost folder, cutting at the last slash and entering each folder as
// the sole content of the one above. The first round gives `BDMV` the entry `STREAM`, the last
// gives `/day/Camera A` the entry `Card 1`, and there it stops, as `/day` is listed already.
for (let folder = CARD; folder !== '/day/Camera A'; ) {
  const [above = '', name = ''] = folder.split(/\/(?=[^/]+$)/);
  FOLDERS[above] = [name];
  folder = above;
}

/**
 * `sharing` is what the search for projects with the same files answers, whatever it is asked;
 * `away` holds the paths reported as missing.
 */
const openStep = (sharing: ProjectRecord[] = [], away: string[] = []) => {
  openCloudPage({
    generatePostersBatch: async () => ({ useFallback: true }),
    resolveMediaPaths: async (paths) =>
      paths.map((path) => ({ path, exists: !away.includes(path) })),
    listDirectory: async (folder) =>
      (FOLDERS[folder] ?? []).map((name) => {
        const path = `${folder}/${name}`;
        // A name is a folder if its full path is a key of `FOLDERS`, which makes the empty
        // `/plans` one too.
        return { name, path, isDirectory: path in FOLDERS };
      }),
    probeDurations: async (paths) => ({
      ok: true,
      durationsByPath: Object.fromEntries(paths.map((path) => [path, lengthOf(path)])),
    }),
  });
  const nothing = () => {};
  Object.assign(window, { addEventListener: nothing, removeEventListener: nothing });
  const film = createStore<FlowState>(() => restoreFilm({}));
  const next = vi.fn();
  const scanLateFootage = vi.fn();
  const onRecordings = vi.fn();
  // `projects` and `steps` have just the methods these tests need; `as never` gets the partial
  // objects past the type check.
  const step = createFootageStep({
    film,
    footage: createFootage(film, async () => []),
    projects: { findSharing: async () => sharing } as never,
    steps: { next, scanLateFootage } as never,
    onRecordings,
  });
  const paths = () => film.getState().files.map(({ path }) => path);
  const told = () => {
    const { status, flash } = step.state.getState();
    return [status, flash?.kind];
  };
  return { film, step, paths, told, next, scanLateFootage, onRecordings };
};

test('a folder brings its videos, those of a camera’s card too, and is checked for what is there', async () => {
  const { film, step, paths, told } = openStep();
  // The clip comes twice, within its folder and by itself, but must be listed once.
  await step.add(['/day', '/day/9s.mp4']);
  expect(paths()).toEqual(['/day/9s.mp4', `${CARD}/8s.mts`]);
  expect(film.getState().files[1]?.duration).toBe(8);
  expect(told()).toEqual(['idle', undefined]);
  await step.add(['/day/9s.mp4']);
  expect(told()).toEqual(['idle', 'duplicate']);
});

test('a folder without videos is named until something else is added', async () => {
  const { step } = openStep();
  const notice = () => step.state.getState().notice;
  await step.add(['/plans']);
  expect(notice()).toContain('“plans”');
  // A sound recording is no video, yet adding it is enough to clear the notice.
  await step.add(['/vows.wav']);
  expect(notice()).toBe('');
});

test.each([
  [4 * HOUR, 'idle'],
  [4 * HOUR + 0.01, 'idle'],
  [4 * HOUR + 0.02, 'blocked'],
])('%d seconds in all leave the step %s', async (seconds, status) => {
  const { step, paths, told, onRecordings } = openStep();
  await step.add(['/a/3600s.mp4']);
  // The first clip is 3600 seconds, so this one makes up the rest: a sum of 14400.02 gives
  // `/b/10800.02s.mp4`. Rounding to two places keeps floating-point noise out of the name.
  await step.add([`/b/${(seconds - HOUR).toFixed(2)}s.mp4`, '/b/vows.wav']);
  const isIn = status === 'idle';
  expect(told()).toEqual([status, undefined]);
  expect(paths()).toHaveLength(isIn ? 2 : 1);
  // Too long a batch is refused as a whole, its recording included. `flat(2)` unwraps the calls
  // and their arguments down to the paths.
  expect(onRecordings.mock.calls.flat(2)).toEqual(isIn ? ['/b/vows.wav'] : []);
  step.remove('/a/3600s.mp4');
  expect(told()).toEqual(['idle', undefined]);
});

test('a long film is stopped where it goes on, and what is given up adds nothing', async () => {
  const { film, step, paths, next } = openStep();
  // Put straight into the store, the five hours pass by the check made on adding, so `goOn` has to
  // stop them.
  film.setState({ files: [{ path: `/${5 * HOUR}s.mp4`, name: '' }] });
  await step.goOn();
  expect(next).not.toHaveBeenCalled();
  step.remove(`/${5 * HOUR}s.mp4`);
  const adding = step.add(['/3s.mp4']);
  // The addition is still under way here; its late result must not reach the film.
  step.cancel();
  await adding;
  expect(paths()).toEqual([]);
  await step.add(['/3s.mp4']);
  await step.goOn();
  expect(next).toHaveBeenCalledOnce();
});

test('files that change while new ones are read stay as they are then', async () => {
  const { film, step, paths } = openStep();
  await step.add(['/1s.mp4', '/2s.mp4']);
  const adding = step.add(['/3s.mp4']);
  // Turns the order around in the middle of the reading: the new clip must be appended to this
  // list, not to the one that the addition began with.
  film.setState(({ files }) => ({ files: files.toReversed() }));
  await adding;
  expect(paths()).toEqual(['/2s.mp4', '/1s.mp4', '/3s.mp4']);
});

test('files that are still read when the step is left come in and are scanned; only "Continue" is forgotten', async () => {
  const { step, paths, next, scanLateFootage } = openStep();
  // `open` returns the function that leaves the step.
  const leave = step.open();
  const adding = step.add(['/1s.mp4']);
  leave();
  await adding;
  expect(paths()).toEqual(['/1s.mp4']);
  expect(scanLateFootage).toHaveBeenCalledOnce();
  // After leaving, going on must not lead to the next step any more, though the late clip was
  // kept.
  await step.goOn();
  expect(next).not.toHaveBeenCalled();
});

test('files whose drive is away are not told to be ready', async () => {
  const { step } = openStep([], ['/2s.mp4']);
  await step.add(['/1s.mp4', '/2s.mp4']);
  const leave = step.open();
  // Which files are away is found out asynchronously after opening, so the test waits for it.
  await vi.waitFor(() => expect([...step.state.getState().offline]).toEqual(['/2s.mp4']));
  leave();
});

test('a file that was left out as unreadable stays out until it can be read', async () => {
  const { film, step, paths } = openStep();
  // The first name holds no length, so its duration reads as 0 and it counts as unreadable; the
  // second reads as 5 seconds.
  const [broken, mended] = ['/broken.mp4', '/5s.mp4'].map((path) => ({ path, name: path }));
  film.setState({ fpsSkippedFiles: [broken, mended] as FootageFile[] });
  await step.add(['/broken.mp4', '/5s.mp4', '/3s.mp4']);
  expect(paths()).toEqual(['/5s.mp4', '/3s.mp4']);
  // The clip that can be read again has also left the list of skipped ones.
  expect(film.getState().fpsSkippedFiles).toEqual([broken]);
});

test('nothing is said of footage that was given up while it was read', async () => {
  const { step } = openStep([{ id: 'proj_2', flow: { files: [{ path: '/1s.mp4', name: '' }] } }]);
  // Cancels as soon as progress is reported, which is in the middle of the reading.
  step.state.subscribe(({ progress }) => progress && step.cancel());
  await step.add(['/1s.mp4']);
  // Lets pending promises finish first, so that a late answer about shared projects would show up
  // below.
  await new Promise((later) => setTimeout(later));
  expect(step.state.getState().imported.paths).toEqual([]);
});

test('footage of another saved project is recognized, that of its own is not', async () => {
  const { film, step, told } = openStep([
    { id: 'proj_1', flow: { files: [{ path: '/1s.mp4', name: '' }] } },
  ]);
  film.setState({ projectId: 'proj_1' });
  await step.add(['/2s.mp4']);
  expect(told()).toEqual(['idle', undefined]);
  // The search names `proj_1` both times; only now is that a project other than the open one.
  film.setState({ projectId: 'proj_2' });
  await step.add(['/1s.mp4']);
  expect(told()).toEqual(['idle', 'recognized']);
  expect(step.state.getState().imported).toMatchObject({ paths: ['/1s.mp4'], projects: [{}] });
});
