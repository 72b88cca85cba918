/*
 * Checks the geometry of the board: where sections are placed when they are new, open, growing or
 * returning, and how the camera zooms and fits. Expected places are written as plain numbers or
 * sums, so a change to a tile, gap or bar size shows up here.
 */
import { expect, test } from 'vitest';
import { fittedCamera, zoomedAt } from './camera.ts';
import { allOpenLayout, keepInRows, layoutBoardClusters } from './cluster-layout.ts';

test('a view that was saved keeps its places; new sections come to the right of them', () => {
  const saved = { a: { x: 100, y: 50 }, gone: { x: 400, y: 0 }, b: { x: Number.NaN, y: 0 } };
  // An open section takes 7 * 82 - 4 = 570 and the step adds 56, which makes 626. The rightmost
  // known place is that of the absent section at 400, so b, whose x is not a number, goes to 1026
  // and c to 1652.
  expect(layoutBoardClusters(saved, ['a', 'b', 'c'])).toMatchObject({
    a: { x: 100, y: 50 },
    b: { x: 1026, y: 0 },
    c: { x: 1652, y: 0 },
  });
});

test('a row of sections makes room for the documentary, and closes up without it', () => {
  const row = (...ids: string[]) => ids.map((id, place) => [id, { x: place * 324, y: 0 }]);
  const sections = Object.fromEntries(row('a', 'b'));
  const all = Object.fromEntries(row('__documentary', 'a', 'b'));
  expect(layoutBoardClusters(sections, ['__documentary', 'a', 'b'])).toEqual(all);
  // Only a partial match, since the documentary's old place stays in the result.
  expect(layoutBoardClusters(all, ['a', 'b'])).toMatchObject(sections);
});

test('open sections lie in rows of three, each as high as its tallest', () => {
  const clusters = [3, 15, 7, 1].map((count, index) => ({ id: `s${index}`, count }));
  // Fifteen tiles need three lines of seven, so the second row starts at 38 + 174 + 72 = 284.
  expect(allOpenLayout(clusters)).toEqual({
    s0: { x: 0, y: 0 },
    s1: { x: 626, y: 0 },
    s2: { x: 1252, y: 0 },
    s3: { x: 0, y: 38 + 3 * 58 + 72 },
  });
});

test('sections in rows make room for one that grows, unless somebody arranged them', () => {
  const sized = (...counts: number[]) => counts.map((count, at) => ({ id: `s${at}`, count }));
  // The second section grows from one line to three, which pushes s3 down from 168 to 284.
  const [before, now] = [sized(7, 7, 7, 7), sized(7, 15, 7, 7, 3)];
  const positions = allOpenLayout(before);
  expect(keepInRows({ positions, collapsed: [] }, before, now)).toEqual(allOpenLayout(now));
  const arranged = { positions: { ...positions, s3: { x: 20, y: 300 } }, collapsed: [] };
  // The same object comes back, not a copy.
  expect(keepInRows(arranged, before, now)).toBe(arranged.positions);
});

test('a section that comes back with an earlier round lies beside the one that took its place', () => {
  const both = ['preparation', 'party'].map((id) => ({ id, count: 3 }));
  const alone = both.slice(1);
  const collapsed: string[] = [];
  const positions = keepInRows({ positions: allOpenLayout(both), collapsed }, both, alone);
  expect(keepInRows({ positions, collapsed }, alone, both)).toEqual(allOpenLayout(both));
});

test('what lies under the pointer stays there, also at the ends of the zoom', () => {
  const pointer = { x: 300, y: 200 };
  // One factor stays within the limits; the others would give a zoom of 50 and 0.0005 and meet the
  // two ends.
  for (const factor of [1.5, 100, 0.001]) {
    const { x, y, zoom } = zoomedAt({ x: 10, y: 20, zoom: 0.5 }, pointer, factor);
    expect((pointer.x - x) / zoom).toBeCloseTo(580);
    expect((pointer.y - y) / zoom).toBeCloseTo(360);
    expect(zoom).toBeGreaterThanOrEqual(0.1);
    expect(zoom).toBeLessThanOrEqual(3.2);
  }
});

// Five bars are 1596 wide and three open sections 1822; both fit into 1440 with 16 left at each
// side. At 9000 the zoom stops at 0.3 and the board is centred: (1440 - 2700) / 2 = -630.
test.each([
  ['none', 1596, { x: 16, y: 26, zoom: 0.882 }],
  ['none', 9000, { x: -630, y: 26, zoom: 0.3 }],
  ['all', 1822, { x: 16, y: 26, zoom: 0.773 }],
] as const)('%s open and %i wide, the board fits its window', (open, right, camera) => {
  const bounds = { left: 0, top: 0, right, bottom: 380 };
  const fitted = fittedCamera({ bounds, width: 1440, height: 764, isAllOpen: open === 'all' });
  for (const key of ['x', 'y', 'zoom'] as const)
    expect(Math.abs(fitted[key] - camera[key])).toBeLessThan(key === 'zoom' ? 0.001 : 0.6);
});
