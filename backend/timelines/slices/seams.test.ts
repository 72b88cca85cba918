/*
 * Writes the same slices as XMEML and as FCPXML, reads both back and expects the same frames from
 * each.
 */
import { expect, test } from 'vitest';
import { readFcpxml, readXmeml } from '../../../tests/support/read-timeline.ts';
import { buildFcpxmlPro } from '../fcpxml/slices.ts';
import { buildXmemlFromSlices } from '../xmeml/slices.ts';

test('pieces that meet between two frames leave no black one and share none', async () => {
  const piece = (tlStart: number, tlEnd: number, more = {}) => ({
    ...{ file: '/ceremony.mp4', srcIn: 0, tlStart, tlEnd, ...more },
  });
  // At 25 frames a second, 1.0199 s is frame 25.4975 and 1.0201 s is 25.5025, which round to 25
  // and 26; the first piece must therefore end at 26. The gap from 75 to 77 is two frames wide and
  // stays.
  const videoSlices = [
    piece(0, 1.0199),
    piece(1.0201, 2.0201),
    // Frames, not a seam.
    piece(2.0199, 3),
    piece(3.08, 4),
    piece(1.04, 2, { videoTrack: 1 }),
  ];
  const frames = (text: string, read: typeof readXmeml) =>
    read(text)
      .cuts.filter(({ kind }) => kind === 'video')
      .map(({ start, end }) => [start * 25, end * 25].map(Math.round))
      .sort(([a = 0], [b = 0]) => a - b);
  const met = [
    [0, 26],
    [26, 50],
    [26, 50],
    [50, 75],
    [77, 100],
  ];
  expect(frames(buildXmemlFromSlices({ videoSlices }), readXmeml)).toEqual(met);
  expect(frames(await buildFcpxmlPro({ videoSlices }), readFcpxml)).toEqual(met);
});
