/*
 * Checks the functions behind a reel's picks: adding and measuring clips, opening them into tiles,
 * resolving keys and advising on the song. Most reels come from reelOf, which adds one clip and
 * then measures it, so its id and keys are made by the tested functions themselves.
 */
import { expect, test } from 'vitest';
import type { ReelSnapshot } from '../../../common/projects/reel-project.ts';
import {
  addClips,
  clipsNeeded,
  countParts,
  EMPTY_REEL,
  formatReelTime,
  measureClip,
  REEL_LENGTHS,
  resolvePicks,
  songAdvice,
  tilesOf,
  togglePick,
  unreadablePicks,
} from './picks.ts';

const reelOf = (duration: number, picked: string[] = []): ReelSnapshot => {
  const clips = addClips([], ['/card/C0001.MP4']);
  // Measured after the picks are set, so a picked rc1 longer than 60 seconds becomes rc1@0.
  return measureClip({ ...EMPTY_REEL, clips, picked }, 'rc1', duration);
};

test('only new clips are added, numbered after the last one', () => {
  const known = addClips([], ['/a/C1.MP4', '/b/C1.MP4']);
  expect(addClips(known, ['/a/C1.MP4', '/c.avi', ''])).toBe(known);
  const [, , added, ...more] = addClips(known, ['/d.mkv', '/a/C1.MP4', '/d.mkv']);
  // The path given twice is added once, and as rc3, because rc1 and rc2 are taken.
  expect([added?.id, more]).toEqual(['rc3', []]);
});

test('a long clip opens into parts of ten seconds, the last of which is worth showing', () => {
  expect(tilesOf(reelOf(60).clips[0] as never).map(({ key }) => key)).toEqual(['rc1']);
  const [clip] = reelOf(61).clips as [ReelSnapshot['clips'][number]];
  // At 61 seconds, ceil((61 - 1) / 10) gives 6 parts; a seventh would last a single second.
  expect([countParts(clip), tilesOf(clip).map(({ toggles }) => toggles)]).toEqual([6, ['open']]);
  const [close, first, ...rest] = tilesOf({ ...clip, expanded: true });
  expect([close?.toggles, close?.label]).toEqual(['close', '1:01']);
  expect(first).toMatchObject({ key: 'rc1@0', label: 'C0001.MP4  0:00', posterAt: 1 });
  expect(rest.at(-1)).toMatchObject({ key: 'rc1@50', start: 50, seconds: 10 });
});

test('a clip picked before its length was known stays picked where its user sees it', () => {
  const reel = reelOf(90, ['rc1']);
  expect(resolvePicks(reel)).toEqual([{ path: '/card/C0001.MP4', name: 'C0001.MP4', start: 0 }]);
  const tiles = tilesOf({ ...(reel.clips[0] as never as object), expanded: true } as never);
  expect(tiles.map(({ key }) => key)).toContain(reel.picked[0]);
});

test('picks keep their order, and those of clips that are gone are left out', () => {
  // Toggling appends rc9 and rc1@20 but takes out rc1, which was already picked.
  const picked = ['rc9', 'rc1@20', 'rc1'].reduce(togglePick, ['rc1@0', 'rc1']);
  expect(picked).toEqual(['rc1@0', 'rc9', 'rc1@20']);
  expect(resolvePicks({ ...reelOf(30), picked }).map(({ start }) => start)).toEqual([0, 20]);
});

test('of picks that cannot be read the names are known', () => {
  const clips = addClips(reelOf(30).clips, ['/broken.mp4', '/not-picked.mp4']);
  const reel = { ...EMPTY_REEL, clips, picked: ['rc1', 'rc2'] };
  expect(unreadablePicks(reel)).toEqual(['broken.mp4']);
});

test('times and numbers of clips are rounded as they are told', () => {
  // 30, 45 and 60 seconds at 1.6 a clip are 18.75, 28.125 and 37.5 before rounding.
  expect(REEL_LENGTHS.map(clipsNeeded)).toEqual([19, 28, 38]);
  // 59.6 is rounded before it is split into minutes, which gives 1:00 and not 0:60.
  expect([59.6, 389, 9.4].map(formatReelTime)).toEqual(['1:00', '6:29', '0:09']);
});

// The reel lasts 45 seconds. A song of 60 is long enough as a whole, so an earlier start helps;
// one of 20 is not, whatever its start.
test.each<[seconds: number, start: number, advice: string | undefined]>([
  [60, 15, undefined],
  [60, 20, 'ends 40s after that, and the reel with it. Start it earlier for 45s.'],
  [60, 70, 'is over by then: it lasts 1:00. Start it earlier.'],
  [20, 0, 'lasts 20s, and the reel with it. Choose a longer one for 45s.'],
  [20, 5, 'ends 15s after that, and the reel with it. Choose a longer one for 45s.'],
])('a song of %i seconds from second %i on', (seconds, songStart, advice) => {
  const told = songAdvice({ ...EMPTY_REEL, songStart }, seconds);
  expect(told?.replace('The song ', '')).toBe(advice);
});
