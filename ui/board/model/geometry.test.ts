import { expect, test } from 'vitest';
import { fittedCamera, zoomedAt } from './camera.ts';
import { allOpenLayout, layoutBoardClusters } from './cluster-layout.ts';
import { boardViewerWidth, type Edge, floatingViewerGeometry } from './viewer-geometry.ts';

test('a view that was saved keeps its places; new sections come to the right of them', () => {
  const saved = { a: { x: 100, y: 50 }, gone: { x: 400, y: 0 }, b: { x: Number.NaN, y: 0 } };
  expect(layoutBoardClusters(saved, ['a', 'b', 'c'])).toMatchObject({
    a: { x: 100, y: 50 },
    b: { x: 1026, y: 0 },
    c: { x: 1652, y: 0 },
  });
});

test('open sections lie in rows of three, each as high as its tallest', () => {
  const clusters = [3, 15, 7, 1].map((count, index) => ({ id: `s${index}`, count }));
  expect(allOpenLayout(clusters)).toEqual({
    s0: { x: 0, y: 0 },
    s1: { x: 626, y: 0 },
    s2: { x: 1252, y: 0 },
    s3: { x: 0, y: 38 + 3 * 58 + 72 },
  });
});

test('what lies under the pointer stays there, also at the ends of the zoom', () => {
  const pointer = { x: 300, y: 200 };
  for (const factor of [1.5, 100, 0.001]) {
    const { x, y, zoom } = zoomedAt({ x: 10, y: 20, zoom: 0.5 }, pointer, factor);
    expect((pointer.x - x) / zoom).toBeCloseTo(580);
    expect((pointer.y - y) / zoom).toBeCloseTo(360);
    expect(zoom).toBeGreaterThanOrEqual(0.1);
    expect(zoom).toBeLessThanOrEqual(3.2);
  }
});

test.each([
  ['none', 1596, { x: 16, y: 26, zoom: 0.882 }],
  ['none', 9000, { x: -630, y: 26, zoom: 0.3 }],
  ['all', 1822, { x: 16, y: 26, zoom: 0.773 }],
  ['some', 700, { x: 405, y: 213, zoom: 0.9 }],
] as const)('%s open and %i wide, the board fits its window', (open, right, camera) => {
  const bounds = { left: 0, top: 0, right, bottom: 380 };
  const fitted = fittedCamera({ bounds, width: 1440, height: 764, open });
  for (const key of ['x', 'y', 'zoom'] as const)
    expect(Math.abs(fitted[key] - camera[key])).toBeLessThan(key === 'zoom' ? 0.001 : 0.6);
});

test('a floating viewer has a width for each window', () => {
  expect([1000, 1200, 1300, 1600].map(boardViewerWidth)).toEqual([340, 340, 403, 440]);
});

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
