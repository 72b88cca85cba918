/*
 * Checks how many places clips take in the grid and which cards a box touches, with four clips of
 * 5, 31, 600 and 5 seconds. Only the second has a tag, and the ids follow the order of the list.
 */
import { expect, test } from 'vitest';
import {
  CLIP_TILES,
  clipsInBox,
  layOutTiles,
  tilesOf,
} from '../../../media/tiles/model/tile-layout.ts';
import { clipOf } from './clips.ts';
import { gridEntries, momentStarts } from './grid-layout.ts';

const clips = [5, 31, 600, 5].map((duration, index) =>
  clipOf({ path: `/${index}`, name: '', duration, tag: index === 1 ? 'party' : null }, index),
);

test('a long clip that is open takes places for its moments and the tile that closes them', () => {
  const [, half, long] = clips;
  // At 31 seconds the step is 5, so ceil(30 / 5) gives 6 starts and none at 30.
  expect(half && momentStarts(half)).toEqual([0, 5, 10, 15, 20, 25]);
  expect(long && momentStarts(long).at(-1)).toBe(590);

  const open = gridEntries(clips, new Set([0, 1]), null);
  // Clip 0 is open but too short, so it takes one place; clip 1 takes 1 + 6 + 1 = 8, which puts
  // clip 2 at 9.
  expect(open.map(({ at }) => at)).toEqual([0, 1, 9, 10]);
  expect(tilesOf(open)).toBe(11);
  expect(
    gridEntries(clips, new Set(), ({ tag }) => tag !== null).map(({ item }) => item.id),
  ).toEqual([1]);
});

test('a box takes the cards that it touches, not the moments between them', () => {
  const entries = gridEntries(clips, new Set([1]), null);
  const width = 4 * 155 + 3 * 6;
  const { columns, stepX, stepY } = layOutTiles(CLIP_TILES, width);
  expect(columns).toBe(4);
  const touched = (box: [left: number, top: number, right: number, bottom: number]) => {
    const [left, top, right, bottom] = box;
    return [...clipsInBox(entries, width, { left, top, right, bottom })];
  };
  expect(touched([stepX - 3, 5, stepX - 1, 6])).toEqual([]);
  expect(touched([stepX - 7, 5, stepX + 1, 6])).toEqual([0, 1]);
  // The second row holds places 4 to 7, all of them moments of clip 1, whose card is at 1.
  expect(touched([0, stepY + 1, 4 * stepX, 2 * stepY])).toEqual([]);
  expect(touched([0, 0, 4 * stepX, 4 * stepY])).toEqual([0, 1, 2, 3]);
});
