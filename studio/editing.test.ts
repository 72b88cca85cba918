/*
 * Drives `createEditing` on a real store with two clips of two seconds, and reads the clips'
 * lengths after each change, undo and redo. The clock is faked because the time between changes
 * decides which of them form one step.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createEditing } from './editing.ts';
import { removeClip, setClipSpeed, trimClipEnd } from './model/clip-edits.ts';
import { editFromSelectedClips } from './model/film-rows.ts';
import { createStudioStore } from './state.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const open = () => {
  const state = createStudioStore();
  const rows = ['/a.mp4', '/b.mp4'].map((file) => ({ file, duration: 2 }));
  state.setState({ edit: editFromSelectedClips(rows, []) });
  const lengths = () => state.getState().edit?.clips.map(({ dur }) => dur);
  return { state, lengths, ...createEditing(state) };
};

test('a slider’s changes of one clip are taken back together, other changes by themselves', () => {
  const { edit, undo, redo, lengths } = open();
  // The changes are 800 ms apart, under the limit of 900, so they are one step although together
  // they last longer: the time runs from the latest change, not the first. The 1000 ms further
  // down split two changes of one key.
  for (const speed of [1.2, 1.4, 1.6, 2]) {
    edit(setClipSpeed('sc_1', speed), 'speed:sc_1');
    vi.advanceTimersByTime(800);
  }
  edit(setClipSpeed('sc_2', 2), 'speed:sc_2');
  vi.advanceTimersByTime(1000);
  edit(setClipSpeed('sc_2', 4), 'speed:sc_2');
  const steps = [lengths()];
  // There are three steps to take back, so the fourth undo finds nothing and the last two entries
  // are alike.
  for (let step = 0; step < 4; step++) {
    undo();
    steps.push(lengths());
  }
  expect(steps).toEqual([
    [1, 0.5],
    [1, 1],
    [1, 2],
    [2, 2],
    [2, 2],
  ]);
  redo();
  expect(lengths()).toEqual([1, 2]);
});

test('a drag counts from its beginning and is one step, however long it lasts', () => {
  const { state, begin, undo, lengths } = open();
  const drag = begin();
  // Each trim is applied to the clip's first length, so the last one leaves 2 - 0.5 = 1.5; added
  // up they would take off 6.5. The pauses of 2000 ms do not split a drag.
  for (const by of [-5, -1, -0.5]) {
    drag(trimClipEnd('sc_1', by));
    vi.advanceTimersByTime(2000);
  }
  expect(lengths()).toEqual([1.5, 2]);
  undo();
  expect(lengths()).toEqual([2, 2]);
  // What is left of the drag has nothing to move any more.
  drag(removeClip('sc_1'));
  expect(lengths()).toEqual([2, 2]);
  // The late call has recorded no step: there is nothing to undo, and the drag can still be
  // redone.
  expect(state.getState()).toMatchObject({ canUndo: false, canRedo: true });
});
