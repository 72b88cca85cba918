/*
 * Runs the film's clock at 60 frames a second against made-up music, from second 10 of the film,
 * without real time or sound.
 */
import { expect, test } from 'vitest';
import { createFilmClock } from './film-clock.ts';

const FRAME_MS = 1000 / 60;

/** Plays for a while; `hear` tells how far the music is. */
const play = (frames: number, hear: (seconds: number) => number | null): number[] => {
  const clock = createFilmClock();
  clock.set(10);
  return Array.from({ length: frames }, (_, frame) => {
    const now = frame * FRAME_MS;
    return clock.read(now, hear(now / 1000));
  });
};

test('the film waits for its music to begin, but not for long', () => {
  const late = play(120, (seconds) => 10 + Math.max(0, seconds - 0.05));
  // Frame 2 is at 33 ms, before the music's start at 50 ms.
  expect(late[2]).toBe(10);
  expect(late.at(-1)).toBeCloseTo(10 + 119 / 60 - 0.05, 2);
  // Silent music stands at 10, but the last frame, at 183 ms, is beyond the longest wait.
  expect(play(12, () => 10).at(-1)).toBeGreaterThan(10);
  expect(play(61, () => null).at(-1)).toBeCloseTo(11);
});

test('it keeps to music that runs behind without running back', () => {
  const times = play(600, (seconds) => 10 + Math.max(0.001, seconds * 0.99));
  expect(times.every((time, frame) => frame === 0 || time >= (times[frame - 1] ?? 0))).toBe(true);
  expect(Math.abs((times.at(-1) ?? 0) - (10 + (599 / 60) * 0.99))).toBeLessThan(0.01);
});
