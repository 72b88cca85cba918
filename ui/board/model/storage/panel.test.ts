/*
 * Checks the rules of Storage that are easiest to break by a small change of numbers: which
 * moments are extracted, where a cut fits into a clip, which cards a box touches and where the
 * panel may lie. The cases share one file path, one review and one clip, and build their used
 * spans with a small helper. They call the model functions directly, without drawing anything.
 */
import { expect, test } from 'vitest';
import type { Review, StorageClip } from '../../../../common/films/review.ts';
import { layOutTiles, tilesHeight, tilesInBox } from '../../../media/tiles/model/tile-layout.ts';
import type { BoardFile } from '../board-source.ts';
import { extractStorageClips } from './extract.ts';
import { STORAGE_TILES, storageColumns } from './grid.ts';
import {
  clampStoragePanelRect,
  firstPanelRect,
  firstWindowArea,
  movedPanelRect,
  pulledWindowArea,
} from './panel-rect.ts';
import { fitCutIntoStorageClip, spansByFile } from './used-spans.ts';

const path = '/day/a.mp4';
const used = (start: number, end: number, previousRound = false) =>
  spansByFile([{ file: path, start, end, sectionId: 'party', previousRound }]);
const nothing = spansByFile([]);

const file = (duration: number): BoardFile => ({
  ...{ path, name: 'a.mp4', cloudName: 'a.mp4', duration },
});
/**
 * The curve is keyed by the cloud name and not by the path, so the second lookup is covered as
 * well. Apart from the one at 4, later moments score higher, so 3 beats 1 in the first range.
 */
const review: Review = {
  selector: { moment_policy: 'duration_5_10_v1', window_seconds: 2 },
  // The best moment of all crosses from one range into the next.
  score_curves: { 'a.mp4': [1, 3, 4, 7, 12, 41].map((at) => [at, at === 4 ? 9 : at / 10]) },
};

// In 20 seconds the file is one range, so the moment at 4 wins with its score of 9. In 45 seconds
// the step is 5, and the same moment would run from 4 to 6 across a border, so 3 takes its place.
// The use from 8 to 10.5 closes two ranges, and with them the moments at 7 and 12.
test.each([
  ['a short file gives its best moment', 20, nothing, [[4, 0, 20]]],
  ['a short file that the film uses gives none', 20, used(0, 2), []],
  [
    'a long file gives one of each range',
    45,
    nothing,
    [
      [3, 0, 5],
      [7, 5, 10],
      [12, 10, 15],
      [41, 40, 45],
    ],
  ],
  [
    'none of a range that is used',
    45,
    used(8, 10.5),
    [
      [3, 0, 5],
      [41, 40, 45],
    ],
  ],
])('%s', (_case, duration, taken, moments) => {
  const clips = extractStorageClips(file(duration), review, taken);
  expect(clips.map((clip) => [clip.start_in_file, clip.rangeStart, clip.rangeEnd])).toEqual(
    moments,
  );
});

const clip: StorageClip = {
  ...{ file: path, name: 'a.mp4', start_in_file: 41, duration: 2 },
  ...{ sourceDuration: 300, rangeStart: 40, rangeEnd: 45 },
};

// The clip shows 41 to 43 within a range of 40 to 45. Four seconds about its middle of 42 give 40
// to 44, and six are more than the range holds. A use from 44 blocks the clip although it does not
// overlap 41 to 43, while one from 45 only touches the range.
test.each([
  ['about its middle', clip, 4, nothing, { start: 40, end: 44 }],
  ['not in less than it needs', clip, 6, nothing, null],
  ['not beside a shot of its stretch', clip, 2, used(44, 46), null],
  ['beside what touches its stretch', clip, 2, used(45, 47), { start: 41, end: 43 }],
  ['over what only an older film shows', clip, 2, used(40, 45, true), { start: 41, end: 43 }],
  ['not out of a short file in the film', { ...clip, sourceDuration: 29 }, 2, used(0, 2), null],
])('a cut fits into a clip %s', (_case, into, seconds, taken, place) => {
  expect(fitCutIntoStorageClip(into, seconds, taken)).toEqual(place);
});

test('a lasso holds the cards it touches, also those that are not drawn', () => {
  expect([245, 246, 623, 624, 1002].map(storageColumns)).toEqual([1, 2, 4, 5, 8]);
  // With the margins of 24 a width of 348 counts as 372, which gives three columns. Two gaps of 6
  // leave 112 for each card, so the step is 118 and the height 63.
  const layout = layOutTiles(STORAGE_TILES, 348);
  expect(layout).toMatchObject({ columns: 3, stepX: 118, tileHeight: 63 });
  // 2000 cards fill 667 rows of 63 and a gap of 6; the last row has no gap below it.
  expect(tilesHeight(layout, 2000)).toBe(667 * 69 - 6);
  // The box covers the gaps to the right of the first card and below it, and reaches 1 into the
  // card of the second row and second column, which has index 4.
  const box = { left: 112, right: 119, top: 63, bottom: 70 };
  expect(tilesInBox(layout, 2000, box)).toEqual([4]);
  // This box lies wholly in the gap between two rows, and touching their borders is not enough.
  expect(tilesInBox(layout, 2000, { ...box, left: 0, bottom: 69 })).toEqual([]);
  expect(tilesInBox(layout, 2000, { left: 0, right: 400, top: 0, bottom: 1e9 })).toHaveLength(2000);
});

const page = { width: 1440, height: 900 };
const first = firstPanelRect(page);

test('the panel stays within reach, whatever is done to it', () => {
  expect(firstPanelRect({ width: 1024, height: 700 }).top).toBe(156);
  const narrow = { x: 50, y: 20, width: 300, height: 900 };
  expect(firstWindowArea(narrow)).toEqual({ left: 58, top: 376, width: 284, height: 500 });
  expect(movedPanelRect(first, { x: 5000, y: 5000 }, page)).toMatchObject({ left: 1360, top: 860 });
  const pulled = (edge: 'w' | 'ne', x: number, y: number) =>
    clampStoragePanelRect(first, edge, { x, y }, page);
  // The panel has its minimum width already, so pulling its left side inward changes nothing.
  expect(pulled('w', 200, 0)).toEqual(first);
  expect(pulled('w', -200, 0)).toEqual({ ...first, left: 8, width: 460 });
  expect(pulled('ne', 5000, -5000)).toEqual({ left: 108, top: 8, width: 1324, height: 848 });
  const area = { x: 100, y: 100, width: 400, height: 400 };
  expect(pulledWindowArea(area, 'nw', { x: 100, y: -20 })).toEqual({
    ...{ x: 140, y: 80, width: 360, height: 420 },
  });
});
