/*
 * Blocks the whole process for longer than a time limit, and checks that this alone does not use
 * the limit up.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { createTimeLimit } from './time-limit.ts';

/** Nothing of this process runs meanwhile, and its clock goes on. */
const sleep = (ms: number) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);

test('a limit that the computer slept through is not over, and ends all the same', async () => {
  const over = vi.fn();
  const limit = createTimeLimit(200, over);
  sleep(400);
  // Lets the overdue timer run: a part is 20 ms, and the 400 ms asleep cost one part, not twenty.
  await wait(1);
  expect(over).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(over).toHaveBeenCalledOnce());
  limit.forget();
});
