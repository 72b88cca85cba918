/*
 * Checks which paths may be served and how a local path becomes a media address, one table row per
 * case.
 */
import { expect, test } from 'vitest';
import { isServeSafePath, mediaUrl } from './serve-safe.ts';

// A name that is nothing but '.mp4' has no extension, and a null byte is refused on either side of
// one.
test.each([
  ['/card/A.MP4', true],
  ['/card/day.1/song.aif', true],
  ['/card/.mp4', false],
  ['/card/clip.mp4/secret', false],
  ['/card/settings.env', false],
  ['/card/a.mp4\0.txt', false],
  ['/card/a.txt\0.mp4', false],
  ['', false],
  [7, false],
])('%j may be served: %s', (path, safe) => {
  expect(isServeSafePath(path)).toBe(safe);
});

test.each([
  ['/Day 1/a #2?.mov', 'linux', 'media://localhost/Day%201/a%20%232%3F.mov'],
  ['/card//x/.././a.mp4', 'darwin', 'media://localhost/card/a.mp4'],
  ['C:\\Films\\a b.mp4', 'win32', 'media://localhost/C%3A/Films/a%20b.mp4'],
] as const)('the address of %s on %s', (path, platform, url) => {
  expect(mediaUrl(path, platform)).toBe(url);
});
