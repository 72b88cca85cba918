import { expect, test } from 'vitest';
import { clipOf } from './clips.ts';
import { clipsInBox, gridEntries, layOut, momentStarts, placesOf } from './grid-layout.ts';
import { nextRows, type Rows } from './near-rows.ts';

const clips = [5, 31, 600, 5].map((duration, index) =>
  clipOf({ path: `/${index}`, name: '', duration, tag: index === 1 ? 'party' : null }, index),
);

test('a long clip that is open takes places for its moments and the tile that closes them', () => {
  const [, half, long] = clips;
  expect(half && momentStarts(half)).toEqual([0, 5, 10, 15, 20, 25]);
  expect(long && momentStarts(long).at(-1)).toBe(590);

  const open = gridEntries(clips, new Set([0, 1]), null);
  expect(open.map(({ at }) => at)).toEqual([0, 1, 9, 10]);
  expect(placesOf(open)).toBe(11);
  expect(
    gridEntries(clips, new Set(), ({ tag }) => tag !== null).map(({ clip }) => clip.id),
  ).toEqual([1]);
});

test('a box takes the cards that it touches, not the moments between them', () => {
  const entries = gridEntries(clips, new Set([1]), null);
  const layout = layOut(4 * 155 + 3 * 6);
  expect(layout.columns).toBe(4);
  const { stepX, stepY } = layout;
  const touched = (box: [left: number, top: number, right: number, bottom: number]) => {
    const [left, top, right, bottom] = box;
    return [...clipsInBox(entries, layout, { left, top, right, bottom })];
  };
  expect(touched([stepX - 3, 5, stepX - 1, 6])).toEqual([]);
  expect(touched([stepX - 7, 5, stepX + 1, 6])).toEqual([0, 1]);
  expect(touched([0, stepY + 1, 4 * stepX, 2 * stepY])).toEqual([]);
  expect(touched([0, 0, 4 * stepX, 4 * stepY])).toEqual([0, 1, 2, 3]);
});

test.each<[string, Rows, Rows, Rows]>([
  ['from the top', { first: 0, end: 0 }, { first: 0, end: 9 }, { first: 0, end: 4 }],
  ['after a leap', { first: 0, end: 9 }, { first: 50, end: 70 }, { first: 57, end: 63 }],
  ['one row on', { first: 50, end: 70 }, { first: 51, end: 71 }, { first: 58, end: 64 }],
])('rows are drawn a few at a time, those in sight first: %s', (_case, drawn, wanted, sight) => {
  const most = 2;
  const steps = [drawn];
  for (let rows = drawn; steps.length < 20; steps.push(rows)) {
    const next = nextRows(rows, wanted, sight, most);
    if (next.first === rows.first && next.end === rows.end) break;
    const kept = Math.max(0, Math.min(rows.end, next.end) - Math.max(rows.first, next.first));
    expect(next.end - next.first - kept).toBeLessThanOrEqual(most);
    rows = next;
  }
  expect(steps.at(-1)).toEqual(wanted);
  const inSight = steps.findIndex(({ first, end }) => first <= sight.first && end >= sight.end);
  expect(inSight).toBeLessThanOrEqual(Math.ceil((sight.end - sight.first) / most));
});
