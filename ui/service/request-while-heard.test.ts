/*
 * Runs whileSilent on fake timers, setting the shared line state by hand.
 */
import { expect, test, vi } from 'vitest';
import { line, whileSilent } from './request-while-heard.ts';

test('that the service does not answer can be read, though it may answer again at once', () => {
  vi.useFakeTimers();
  const takeBack = vi.fn();
  line.setState({ isSilent: true });
  whileSilent({ isTold: () => true, takeBack });
  line.setState({ isSilent: false });
  // At 3 seconds the 5-second reading time is still running; at 6 it has passed, and the line
  // already answers.
  vi.advanceTimersByTime(3000);
  expect(takeBack).not.toHaveBeenCalled();
  vi.advanceTimersByTime(3000);
  expect(takeBack).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
