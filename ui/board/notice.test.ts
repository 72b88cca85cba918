/*
 * Drives the notice on fake timers, to see which line shows when spoken lines and running work
 * overlap.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createNotice } from './notice.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const INSTRUCTION =
  'RESOLVE: FILE READY IN FINDER — FILE → IMPORT TIMELINE · STUDIO? ENABLE EXTERNAL SCRIPTING (LOCAL) FOR ONE-CLICK';

test('a line stays as long as it takes to read, and one about work until that is done', () => {
  const { text, say, wait } = createNotice();
  const shownFor = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return text.getState();
  };
  say('UNDONE');
  // Six letters would need only 480 ms, so the least time of 1800 applies.
  expect([shownFor(1799), shownFor(1)]).toEqual(['UNDONE', '']);

  const endResolve = wait('OPENING IN DAVINCI RESOLVE…');
  const endPremiere = wait('OPENING IN PREMIERE…');
  expect(shownFor(120_000)).toBe('OPENING IN PREMIERE…');
  say(INSTRUCTION);
  endPremiere();
  // 112 characters at 80 ms last 8960 ms: still there after 7000, gone after 12000, when the work
  // still running shows again.
  expect([shownFor(7000), shownFor(5000)]).toEqual([INSTRUCTION, 'OPENING IN DAVINCI RESOLVE…']);
  // Shots are moved meanwhile.
  say('');
  expect(shownFor(0)).toBe('OPENING IN DAVINCI RESOLVE…');
  endResolve();
  expect(shownFor(0)).toBe('');
});
