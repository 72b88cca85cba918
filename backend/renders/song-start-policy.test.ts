/*
 * Checks which FFmpeg logs count as silence at the start of a song.
 */
import { expect, test } from 'vitest';
import { parseLeadingSilence } from './song-start-policy.ts';

// A start up to 0.02 seconds passes for zero, and an end before 0.12 is no silence.
test.each([
  ['silence_start: 0\nsilence_end: 0.50049 | silence_duration: 0.5', 0.5],
  ['silence_start: 0.019\nsilence_start: 1\nsilence_end: 2', 2],
  ['silence_start: 0\nsilence_end: 0.1\nsilence_start: 3\nsilence_end: 4', 0],
  ['silence_start: 0.03\nsilence_end: 0.5', 0],
  ['silence_end: 0.5\nsilence_start: 0\nsilence_end: 1', 0],
  ['silence_start: 0', 0],
  ['', 0],
])('the log %j tells %d seconds of silence', (log, seconds) => {
  expect(parseLeadingSilence(log)).toBe(seconds);
});
