/*
 * Checks on fake timers when `addToast` replaces a notice that is already shown and when it keeps
 * both.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addToast, useToastList } from './toasts.tsx';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  // The list is shared by the whole module, so a notice left over would be counted in the next
  // test.
  useToastList.setState([], true);
});

test('what fails again for the same reason is told once, and for its whole time', () => {
  const tell = () => addToast({ type: 'error', message: 'The disk is full.', durationMs: 1000 });
  tell();
  vi.advanceTimersByTime(900);
  tell();
  // Now at 1800 ms: the first timer ran out at 1000 and found its notice replaced, while the
  // second lasts until 1900.
  vi.advanceTimersByTime(900);
  expect(useToastList.getState()).toHaveLength(1);
  vi.advanceTimersByTime(200);
  expect(useToastList.getState()).toHaveLength(0);
});

test('two chapters of one name are brought back each by its own notice', () => {
  const [first, second] = [vi.fn(), vi.fn()];
  for (const onClick of [first, second])
    addToast({ message: 'Party was removed.', action: { label: 'Undo', onClick } });
  expect(useToastList.getState().map(({ action }) => action?.onClick)).toEqual([first, second]);
});
