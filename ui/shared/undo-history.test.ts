import { expect, test } from 'vitest';
import { createUndoHistory } from './undo-history.ts';

test('steps are taken back and done again until a new one is recorded', () => {
  const history = createUndoHistory<string>();
  history.record('a');
  history.record('b');
  expect(history.undo('c')).toBe('b');
  expect(history.undo('b')).toBe('a');
  expect(history.undo('a')).toBeNull();
  expect(history.redo('a')).toBe('b');
  history.record('b');
  expect(history.redo('x')).toBeNull();
});

test('only the last steps are kept', () => {
  const history = createUndoHistory<number>(3);
  for (const state of [1, 2, 3, 4, 5]) history.record(state);
  expect([6, 5, 4, 3].map((state) => history.undo(state))).toEqual([5, 4, 3, null]);
});
