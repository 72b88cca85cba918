/*
 * Checks when edits are written and what the store says meanwhile, with fake timers and a fake
 * window. Each save is recorded as its number of clips, so the expected lists show both the order
 * and the content of the writes. An asynchronous save stays pending until the test answers it
 * through `reply`, which allows changes to be made in between.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StoredEdit } from '../common/projects/studio-edit.ts';
import { removeClip } from './model/clip-edits.ts';
import { editFromSelectedClips } from './model/film-rows.ts';
import { followEdits } from './saving.ts';
import { createStudioStore } from './state.ts';

/**
 * It is not emptied between tests, so the listener of the current one is the last.
 */
const leave: (() => void)[] = [];
const saved: number[] = [];
/**
 * Settles the newest save: each call of `studioSaveEdit` puts its own resolver here.
 */
let answer: (reply: { ok: boolean }) => void = () => {};

const keep = (_id: string, { clips }: StoredEdit) => saved.push(clips.length);

beforeEach(() => {
  vi.useFakeTimers();
  saved.length = 0;
  vi.stubGlobal('window', {
    addEventListener: (_event: string, listener: () => void) => leave.push(listener),
    desktopBridge: {
      studioSaveEdit: (id: string, edit: StoredEdit) => {
        keep(id, edit);
        return new Promise((resolve) => {
          answer = resolve;
        });
      },
      studioSaveEditSync: keep,
    },
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const open = (projectId: string | null = 'own') => {
  const state = createStudioStore();
  // Following begins before the film is set, as going from no edit to three clips must not count
  // as a change.
  const saving = followEdits(state, projectId);
  const rows = ['/a.mp4', '/b.mp4', '/c.mp4'].map((file) => ({ file }));
  state.setState({ edit: editFromSelectedClips(rows, []) });
  const remove = (id: string) =>
    state.setState(({ edit }) => ({ edit: edit && removeClip(id)(edit) }));
  return { state, saving, remove };
};

const reply = async (ok: boolean) => {
  answer({ ok });
  // Advancing by 0 ms lets the promise callbacks run, so the store is up to date when the test
  // goes on.
  await vi.advanceTimersByTimeAsync(0);
};

test('a lone change is saved at once, a burst after its last change, and a failed save again', async () => {
  const { state, remove } = open();
  await vi.advanceTimersByTimeAsync(5000);
  expect(saved).toEqual([]);
  remove('sc_1');
  await vi.advanceTimersByTimeAsync(0);
  expect(saved).toEqual([2]);
  remove('sc_2');
  await vi.advanceTimersByTimeAsync(100);
  // The save with 2 clips succeeds, but 1 clip is left by now: the state stays dirty and the next
  // save is still held back.
  await reply(true);
  expect(saved).toEqual([2]);
  expect(state.getState().saved).toBe('dirty');
  await vi.advanceTimersByTimeAsync(300);
  expect(saved).toEqual([2, 1]);
  await reply(false);
  expect(saved).toEqual([2, 1]);
  expect(state.getState().saved).toBe('dirty');
  // Nothing is changed here, so the third entry, again 1, can only come from the retry.
  await vi.advanceTimersByTimeAsync(2000);
  await reply(true);
  expect(saved).toEqual([2, 1, 1]);
  expect(state.getState().saved).toBe('saved');
});

test('nothing waits once the window is closed or left', async () => {
  const { saving, remove } = open();
  remove('sc_1');
  // Not awaited yet: it cannot settle before the save is answered below.
  const flushed = saving.flush();
  await vi.advanceTimersByTimeAsync(0);
  await reply(true);
  expect(await flushed).toBe(true);
  remove('sc_2');
  remove('sc_3');
  // No timer runs after the two removals, so the synchronous save on leaving writes them together,
  // as 0 clips.
  leave.at(-1)?.();
  expect(saved).toEqual([2, 0]);
});

test('what is changed while a Studio that closes saves its film is saved too', async () => {
  const { saving, remove } = open();
  remove('sc_1');
  const flushed = saving.flush();
  await vi.advanceTimersByTimeAsync(0);
  // Each removal comes while a save is pending, so its answer finds a newer edit and `flush` saves
  // again: 2, then 1, then 0. The third save is answered after the loop.
  for (const id of ['sc_2', 'sc_3']) {
    remove(id);
    await reply(true);
  }
  await reply(true);
  expect(await flushed).toBe(true);
  expect(saved).toEqual([2, 1, 0]);
});

test('a film without a project is not saved anywhere', async () => {
  const { state, saving, remove } = open(null);
  remove('sc_1');
  await vi.advanceTimersByTimeAsync(5000);
  expect(state.getState().saved).toBe('dirty');
  // Without a project nothing counts as unsaved, so this is true at once although the state is
  // dirty.
  expect(await saving.flush()).toBe(true);
  expect(saved).toEqual([]);
});
