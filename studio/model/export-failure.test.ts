/*
 * Checks that raw errors become plain sentences without a path, and that a finished sentence
 * passes unchanged.
 */
import { expect, test } from 'vitest';
import { exportFailure } from './export-failure.ts';

test.each([
  [
    "ENOSPC: no space left on device, write '/Volumes/Noa & Dan/Films/a.mp4'",
    /not enough free disk/,
  ],
  ['/Volumes/a/b.mp4: No space left on device\n', /not enough free disk/],
  ["EACCES: permission denied, open '/Volumes/a.mp4'", /Nothing can be written/],
  ['/Volumes/a/b.mp4: No such file or directory', /drive connected/],
  ['[mp4 @ 0x55] muxing failed at /Volumes/a/b.mp4', /Please try again/],
  ['', /Please try again/],
])('what the system says of an export, %j, is told in words', (raw, plain) => {
  expect(exportFailure(raw)).toMatch(/^Export failed: [A-Z]/);
  expect(exportFailure(raw)).toMatch(plain);
  expect(exportFailure(raw)).not.toContain('/');
});

test('a sentence of our own stays as it is', () => {
  // Matches no known cause, and has the shape that is let through: a capital first, a period last,
  // no slash between.
  const own = 'Another film is still being exported.';
  expect(exportFailure(own)).toBe(own);
});
