/*
 * Counts turns of the event loop while four programs are asked for at once, and expects each to
 * start in a turn of its own.
 */
import { expect, test } from 'vitest';
import { runProgram } from './run-program.ts';

test('programs that are asked for at once start one by one, with time for all else between', async () => {
  let turn = 0;
  let isOver = false;
  const count = () => {
    turn += 1;
    if (!isOver) setImmediate(count);
  };
  setImmediate(count);
  const starts: number[] = [];
  const onStart = () => void starts.push(turn);
  await Promise.all([1, 2, 3, 4].map(() => runProgram('true', [], { onStart })));
  isOver = true;
  expect(new Set(starts).size).toBe(4);
});
