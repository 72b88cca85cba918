/*
 * Checks how changes on the board are grouped into undo steps, using a bare film store that holds
 * just an order and no drafts. Timers are faked, so each test decides itself when one action ends
 * and the next begins.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../common/films/flow.ts';
import { createBoardChanges } from './changes.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const open = () => {
  const film = createStore(() => ({ boardEdits: { order: ['a'] }, drafts: [] }) as never);
  return createBoardChanges(film as never);
};
const orderOf = (board: ReturnType<typeof open>) =>
  (board.film.getState() as FlowState).boardEdits.order;

test('what one action changes is taken back in one step', () => {
  const board = open();
  board.edit((edits) => ({ ...edits, order: ['b'] }));
  board.edit((edits) => ({ ...edits, order: ['b', 'c'] }));
  board.arrange((view) => ({ ...view, collapsed: ['party'] }));
  // Lets the first action end; without it the next edit would join the same step, and one undo
  // would go straight back to ['a'].
  vi.runAllTimers();
  board.edit((edits) => ({ ...edits, order: ['d'] }));
  board.undo();
  expect(orderOf(board)).toEqual(['b', 'c']);
  board.undo();
  expect(orderOf(board)).toEqual(['a']);
  expect(board.view.getState().collapsed).toEqual([]);
  board.redo();
  expect(orderOf(board)).toEqual(['b', 'c']);
  expect(board.view.getState().collapsed).toEqual(['party']);
});

test('two presses on a busy page are two steps, though no timer ran between them', () => {
  const board = open();
  for (const timeStamp of [1, 2]) {
    // A new event time alone has to start a new step here, as the faked timers never run.
    vi.stubGlobal('event', { timeStamp });
    board.edit((edits) => ({ ...edits, order: [`press ${timeStamp}`] }));
    board.edit((edits) => ({ ...edits, order: [...(edits.order ?? []), 'more'] }));
  }
  // The hook after each test restores only the timers, so the stubbed event is removed here.
  vi.unstubAllGlobals();
  board.undo();
  expect(orderOf(board)).toEqual(['press 1', 'more']);
});

test('a correction, and a change that changes nothing, leave no step behind', () => {
  const board = open();
  board.edit((edits) => edits);
  board.edit((edits) => ({ ...edits, order: ['b'] }), { undoable: false });
  // No step was recorded, so undo has nothing to restore and ['b'] stays.
  board.undo();
  expect(orderOf(board)).toEqual(['b']);
});
