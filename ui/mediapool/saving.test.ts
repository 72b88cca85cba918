/*
 * Checks that edits to a media-pool project reach the disk in time and that no older copy
 * overwrites them. Edits go into the store of the open project, `followMediaPool` writes them out
 * as they come, and `keepFilm` and `moveFiles` change a saved project by its id, whether or not it
 * is open. The desktop is pretended: `disk` is a map of saved projects, and cases replace its
 * methods to refuse, fail or delay a save. Time is fake, so a save that is put off happens only
 * when a case advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { openMediaPoolPage } from '../../tests/support/media-pool-page.ts';
import { useToastList } from '../kit/toasts.tsx';
import { refreshProjects } from '../projects/jobs/projects-and-jobs.ts';
import { chooseSong } from './editing.ts';
import { requestNewProject, saveAndReset } from './new-project.ts';
import { changeFilm, closeMediaPool, openMediaPool, useMediaPool } from './project.ts';
import { projectIdFromClips } from './project-names.ts';
import { followMediaPool, keepFilm, moveFiles, saveMediaPool } from './saving.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * The clips lie in one folder, whose name becomes the project's name. The project's id is worked
 * out from the clips as well, so the same names give the same id.
 */
const clips = (...names: string[]) =>
  names.map((name, index) => {
    return { id: index + 1, name, path: `/Noa & Dan/${name}`, duration: 0, tag: null };
  });

// The first change is written without any delay. After that a change comes every 200 ms, and the
// saved one may be at most ten behind, which is two seconds: at tag 12 at least "2" must be on the
// disk.
test('a lone change is on the disk at once, steady work never more than two seconds behind', async () => {
  const { disk } = openMediaPoolPage();
  const stop = followMediaPool();
  const saved = () =>
    ([...disk.values()][0] as MediaPoolProject | undefined)?.mpClips?.at(-1)?.name;
  changeFilm({ mpClips: clips('first') });
  await vi.advanceTimersByTimeAsync(0);
  expect(saved()).toBe('first');
  for (let tag = 0; tag < 60; tag++) {
    changeFilm({ mpClips: clips(`${tag}`) });
    await vi.advanceTimersByTimeAsync(200);
    // The first rounds are left out because the disk may still hold "first" then, which is not a
    // number and would fail the comparison.
    if (tag > 11) expect(Number(saved())).toBeGreaterThan(tag - 11);
  }
  await vi.advanceTimersByTimeAsync(300);
  expect(saved()).toBe('59');
  stop();
});

test('a renamed project keeps its name and its film’s job when it is saved again', async () => {
  const { disk } = openMediaPoolPage();
  const stop = followMediaPool();
  changeFilm({ mpClips: clips('a.mp4') });
  await vi.advanceTimersByTimeAsync(2000);
  const [id = '', first] = [...disk][0] ?? [];
  expect(first?.name).toBe('Noa & Dan');

  await keepFilm(id, { cloudJobId: 'job_1', outputPath: '/film.mp4' });
  // Renames the project on the disk, past the open one; the refresh then brings the new name into
  // the list of projects.
  disk.set(id, { ...disk.get(id), name: 'The garden' });
  await refreshProjects();
  // The copy that is opened does not know the film's job. Saving it must not wipe the job, nor
  // bring back the name made from the folder.
  openMediaPool(id, { ...(disk.get(id) as MediaPoolProject), cloudJobId: undefined });
  await vi.advanceTimersByTimeAsync(2000);
  expect(disk.get(id)).toMatchObject({ name: 'The garden', cloudJobId: 'job_1' });
  stop();
});

test('a film that is noted with its project takes back nothing, also after the clock was put back', async () => {
  const { disk } = openMediaPoolPage();
  const stop = followMediaPool();
  changeFilm({ mpClips: clips('a.mp4') });
  await vi.advanceTimersByTimeAsync(2000);
  const [id = ''] = disk.keys();
  // The second save now carries an earlier time than the first. Whoever picked the newest copy by
  // its time would take the one with a single clip, and `keepFilm` would write that back.
  vi.setSystemTime(Date.now() - 3_600_000);
  changeFilm({ mpClips: clips('a.mp4', 'b.mp4') });
  await vi.advanceTimersByTimeAsync(2000);
  closeMediaPool();
  await keepFilm(id, { outputPath: '/film.mp4' });
  stop();
  expect(disk.get(id)).toMatchObject({ mpClips: clips('a.mp4', 'b.mp4') });
});

test('a change is on the disk when the page is left right after it', () => {
  const saveProjectSync = vi.fn(() => true);
  openMediaPoolPage({ saveProjectSync });
  const stop = followMediaPool();
  changeFilm({ mpClips: clips('a.mp4') });
  // The page's `addEventListener` is a mock, so the handler is looked up among its calls and run
  // by hand. No timer is advanced in between: a page that is being left cannot wait for a save, so
  // the synchronous one has to be used.
  const { calls } = vi.mocked(window.addEventListener).mock;
  const [, leave] = calls.find(([type]) => type === 'beforeunload') ?? [];
  (leave as () => void)();
  expect(saveProjectSync).toHaveBeenCalledWith(
    projectIdFromClips(clips('a.mp4')),
    expect.objectContaining({ mpClips: clips('a.mp4') }),
  );
  stop();
});

test.each([
  ['another project', () => openMediaPool('proj_b', { mpClips: clips('b.mp4') })],
  ['a new project', requestNewProject],
])('a change is not lost to %s that is opened right after it', async (_what, open) => {
  const { disk } = openMediaPoolPage();
  const stop = followMediaPool();
  openMediaPool('proj_a', { mpClips: clips('a.mp4'), outputPath: '/film.mp4' });
  await vi.advanceTimersByTimeAsync(2000);
  // The other project opens before any time has passed, so the change is still unsaved and must be
  // written under proj_a, not under what is open by then.
  changeFilm({ songPath: '/a.mp3' });
  open();
  await vi.advanceTimersByTimeAsync(0);
  expect(disk.get('proj_a')).toMatchObject({ mpClips: clips('a.mp4'), songPath: '/a.mp3' });
  stop();
});

test('a list that was read before a project was saved takes nothing back', async () => {
  let read: (LegacyProject & { id: string })[] = [];
  const { disk } = openMediaPoolPage({ listProjects: async () => read });
  const stop = followMediaPool();
  openMediaPool('proj_a', { mpClips: clips('a.mp4') });
  changeFilm({ songPath: '/a.mp3' });
  await vi.advanceTimersByTimeAsync(2000);
  // A snapshot with the first song. The list keeps answering with it after the second song has
  // been saved, like a list that was read too early.
  read = [{ ...disk.get('proj_a'), id: 'proj_a' }];
  changeFilm({ songPath: '/b.mp3' });
  openMediaPool('proj_b', { mpClips: clips('b.mp4') });
  await refreshProjects();
  // proj_a is no longer open, so moving its files starts from a remembered copy. That has to be
  // the saved one with /b.mp3, not the one from the list.
  await moveFiles('proj_a', new Map([['/Noa & Dan/a.mp4', '/found/a.mp4']]));
  expect(disk.get('proj_a')).toMatchObject({ songPath: '/b.mp3' });
  stop();
});

// An own project is in the list, so its id is avoided from the start and one save is enough. That
// of another account is not listed; the refused save reveals it, and a second one under a new id
// succeeds.
test.each([
  ['its own account', true],
  ['another account', false],
])('a film of a folder does not take the place of one that %s made of it', async (_who, isOwn) => {
  const id = projectIdFromClips(clips('a.mp4'));
  const saveProject = vi.fn(async (at: string) => at !== id);
  openMediaPoolPage({ saveProject, listProjects: async () => (isOwn ? [{ id }] : []) });
  await refreshProjects();
  changeFilm({ mpClips: clips('a.mp4') });
  expect(await saveMediaPool()).toBe(true);
  expect(saveProject).toHaveBeenCalledTimes(isOwn ? 1 : 2);
  expect(saveProject).toHaveBeenLastCalledWith(useMediaPool.getState().id, expect.anything());
});

test('a project that cannot be saved is not given up for a new one, and saved once it can be', async () => {
  const saveProject = vi.fn(async () => true).mockRejectedValue(new Error('disk full'));
  openMediaPoolPage({ saveProject });
  const dispatchEvent = vi.fn();
  Object.assign(window, { dispatchEvent });
  changeFilm({ mpClips: clips('a.mp4') });
  // The save fails, so the reset must not happen: the film stays in the store, and the failure is
  // told by an event on the window and not by a toast.
  await saveAndReset();
  expect(useMediaPool.getState().film.mpClips).toEqual(clips('a.mp4'));
  expect(dispatchEvent.mock.calls[0]?.[0].type).toBe('tovix-project-save-error');
  expect(useToastList.getState()).toEqual([]);

  // The reset also forgets the failed calls, so the count afterwards is that of the new attempt
  // alone. Nothing follows the project here; the retry comes from the failed save.
  saveProject.mockReset().mockResolvedValue(true);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(saveProject).toHaveBeenCalledOnce();
});

test('what is changed or opened while a project is saved for a new one is kept', async () => {
  const answers: (() => void)[] = [];
  const saved: unknown[] = [];
  openMediaPoolPage({
    saveProject: (_id, project) => {
      saved.push((project as MediaPoolProject).songPath);
      return new Promise((resolve) => answers.push(() => resolve(true)));
    },
  });
  const stop = followMediaPool();
  openMediaPool('proj_a', { mpClips: clips('a.mp4') });
  const leaving = saveAndReset();
  changeFilm({ songPath: '/late.mp3' });
  // Only the first save is answered. The late song must have been sent before the project is given
  // up, but the answer to that second save is not waited for.
  answers[0]?.();
  expect(await leaving).toBe(true);
  expect(saved).toEqual([null, '/late.mp3']);

  openMediaPool('proj_a', { mpClips: clips('a.mp4') });
  const isLeft = saveAndReset();
  // Another project is opened while the save is under way. When the answer comes, the reset would
  // empty proj_b, so it has to be dropped, and `false` tells that nothing was left.
  openMediaPool('proj_b', { mpClips: clips('b.mp4') });
  answers.at(-1)?.();
  expect(await isLeft).toBe(false);
  expect(useMediaPool.getState().id).toBe('proj_b');
  stop();
});

test('songs are off after a reset, and a crossfade never outlasts the shorter one', async () => {
  const seconds: Record<string, number> = { '/a.mp3': 100, '/b.mp3': 20 };
  openMediaPoolPage({ getVideoDuration: async (path) => seconds[path] ?? null });
  closeMediaPool();
  const song = () => useMediaPool.getState().film;
  expect([song().song1Enabled, song().song2Enabled]).toEqual([false, false]);

  await Promise.all([chooseSong(1, '/a.mp3'), chooseSong(2, '/b.mp3')]);
  // The shorter song has 20 seconds, and the crossfade may take nine tenths of it, so 30 becomes
  // 18. Trimming that song to 10 seconds brings it down to 9 without being asked.
  changeFilm({ crossfadeDuration: 30 });
  expect(song()).toMatchObject({ song2Enabled: true, song2TrimEnd: 20, crossfadeDuration: 18 });
  changeFilm({ song2TrimEnd: 10 });
  expect(song().crossfadeDuration).toBe(9);
});
