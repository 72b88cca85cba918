/*
 * Checks the sizes and places that the two geometry functions work out, with plain numbers and no
 * page.
 */
import { expect, test } from 'vitest';
import { boardViewerWidth, type Edge, floatingViewerGeometry } from './viewer-geometry.ts';

test('a floating viewer has a width for each window', () => {
  const widths = [1000, 1200, 1300, 1600].map((page) => boardViewerWidth(page));
  expect(widths).toEqual([340, 340, 403, 440]);
});

// The corner grows by 87.6, since 50 down times the form 1.752 outweighs 10 across. In the west
// case the right side stays at 940, so x falls by what the width gains.
test.each<[string, Edge, number, number, { x: number; y: number; width: number }]>([
  ['its west edge', 'w', -50, 0, { x: 450, y: 200, width: 490 }],
  ['its north edge', 'n', 0, -20, { x: 500, y: 180, width: 475.04 }],
  ['a corner, by the longer way', 'se', 10, 50, { x: 500, y: 200, width: 527.6 }],
  ['an edge, no further than half as wide again', 'e', 900, 0, { x: 500, y: 200, width: 660 }],
  ['an edge, no narrower than its least', 'e', -90, 0, { x: 500, y: 200, width: 440 }],
])('pulled at %s a viewer keeps its form', (_case, edge, x, y, expected) => {
  const box = { x: 500, y: 200, width: 440, height: 360, bodyHeight: 250 };
  const pulled = floatingViewerGeometry(box, { x, y }, edge, { width: 1600, height: 1000 });
  for (const key of ['x', 'y', 'width'] as const) expect(pulled[key]).toBeCloseTo(expected[key], 1);
  expect((pulled.width - 2) / pulled.bodyHeight).toBeCloseTo(438 / 250);
  expect(pulled.height - pulled.bodyHeight).toBeCloseTo(110);
});

test('an upright viewer stays within a low window', () => {
  const box = { x: 500, y: 100, width: 182, height: 430, bodyHeight: 320 };
  // The height decides: 680 - 100 - 8 leaves 572, less 110 around the picture is 462, which gives
  // a width of 261.875 instead of the 582 pulled for.
  const pulled = floatingViewerGeometry(box, { x: 400, y: 0 }, 'se', { width: 1024, height: 680 });
  expect(pulled.y + pulled.height).toBeLessThanOrEqual(672);
  expect((pulled.width - 2) / pulled.bodyHeight).toBeCloseTo(9 / 16);
});
