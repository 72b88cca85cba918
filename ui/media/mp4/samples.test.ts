/*
 * Cuts samples 0 to 3 of hand-made tracks into read pieces: small samples stay together, a large
 * one stands alone, and too long a span gives none.
 */
import { expect, test } from 'vitest';
import type { Mp4VideoTrack } from './mp4-track.ts';
import { readableRanges } from './samples.ts';

const MIB = 1024 * 1024;

/** Samples of these sizes, with as much sound between them. */
const trackOf = (...sizes: number[]): Mp4VideoTrack => {
  const offsets = new Float64Array(sizes.length);
  for (let i = 1; i < sizes.length; i++) {
    // The gap counts towards a span: sizes 100, 10, 10 lie at 0, 200 and 220, which makes 230
    // bytes.
    offsets[i] = (offsets[i - 1] as number) + 2 * (sizes[i - 1] as number);
  }
  return { offsets, sizes: Uint32Array.from(sizes), uniformSize: 0 } as Mp4VideoTrack;
};

test.each([
  ['a short group', trackOf(100, 10, 10), [[0, 3]]],
  [
    'a key frame that fills a piece',
    trackOf(MIB, 10, 10),
    [
      [0, 1],
      [1, 3],
    ],
  ],
  [
    'large frames',
    trackOf(MIB, MIB, MIB),
    [
      [0, 1],
      [1, 2],
      [2, 3],
    ],
  ],
  ['a group beyond what is read for a frame', trackOf(24 * MIB, 1, 1), []],
])('%s is read in pieces that hold each sample once', (_case, track, ranges) => {
  expect(readableRanges(track, 0, 3).map(({ from, to }) => [from, to])).toEqual(ranges);
});
