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

test('a correction, and a change that changes nothing, leave no step behind', () => {
  const board = open();
  board.edit((edits) => edits);
  board.edit((edits) => ({ ...edits, order: ['b'] }), { undoable: false });
  board.undo();
  expect(orderOf(board)).toEqual(['b']);
});
