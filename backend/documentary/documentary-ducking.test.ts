/*
 * Checks which stretches count as speech in a log of silences, and that the FFmpeg expression for
 * the music's gain agrees with duckGain.
 */
import { expect, test } from 'vitest';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { duckExpression, duckGain, speechWindows } from './documentary-ducking.ts';

test('short pauses are speech, a long one is not', () => {
  const log = `
    silence_start: 2\nsilence_end: 4 | silence_duration: 2
    silence_start: 5\nsilence_end: 9 | silence_duration: 4`;
  // Speech is heard at 0 to 2, 4 to 5 and 9 to 10: the pause of 2 seconds is below the hold of 3.5
  // and closes, the one of 4 stays.
  expect(speechWindows(log, 10)).toEqual([
    { start: 0, end: 5 },
    { start: 9, end: 10 },
  ]);
});

test('FFmpeg lets the music make way for any number of speeches as an editor shows it', async () => {
  const windows = Array.from({ length: 300 }, (_, index) => ({
    start: index * 17.3,
    end: index * 17.3 + 6.1,
  }));
  const lavfi = `aevalsrc='${duckExpression(windows)}':s=2:d=5000`;
  const { output } = await runFFmpeg({ inputs: [{ lavfi }], output: ['-f', 'f64le', '-'] });
  const gains = [...new Float64Array(new Uint8Array(output).buffer)];
  const misses = gains.map((gain, index) => Math.abs(gain - duckGain(index / 2, windows)));
  expect(gains).toHaveLength(10_000);
  expect(Math.max(...misses)).toBeLessThan(1e-9);
  // 2.5 seconds before speech is half of the 5 second ease: 1 - 0.88 * 0.5 = 0.56.
  expect([duckGain(-2.5, windows), duckGain(0, windows)]).toEqual([expect.closeTo(0.56, 9), 0.12]);
});
