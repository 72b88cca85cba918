/*
 * Runs liveExportLanes on one clip that lies at 100 to 160 seconds of the timeline, and compares
 * the lanes it returns, in their order, for different sync rows.
 */
import { expect, test } from 'vitest';
import type { LiveSyncRow } from '../../common/films/live-chapter.ts';
import { liveExportLanes } from './live-export-lanes.ts';

const video = [{ file: 'clip', tlStart: 100, tlEnd: 160, srcIn: 0 }];
const bed = { file: 'clip', tlStart: 100, tlEnd: 160, srcIn: 0, gainDb: -12 };
/**
 * With offset -10 the recorder's second 0 falls 10 seconds into the clip, so its lane starts at
 * 100 + 10 = 110.
 */
const synced = (recorder: string, offset: number, drift = 0): LiveSyncRow => ({
  ...{ file: 'clip', status: 'synced', recorder, offset, drift },
});
/**
 * 'gone' is not in this map, so its duration counts as 0 and its synced row yields no lane.
 */
const media = new Map([
  ['long', { duration: 3600 }],
  ['short', { duration: 20 }],
]);

test.each<{ name: string; sync: LiveSyncRow[]; lanes: unknown[] }>([
  {
    name: 'a recorder that begins within the clip',
    sync: [synced('long', -10)],
    lanes: [bed, { file: 'long', tlStart: 110, tlEnd: 160, srcIn: 0, speed: 1, gainDb: 0 }],
  },
  {
    name: 'two files of one recorder',
    sync: [synced('long', -30, 0.0001), synced('short', -5)],
    lanes: [
      bed,
      { file: 'short', tlStart: 105, tlEnd: 125, srcIn: 0, speed: 1, gainDb: 0 },
      expect.objectContaining({ file: 'long', tlEnd: 160, srcIn: 0, speed: 1.0001 }),
    ],
  },
  {
    name: 'a clip without a recorder',
    sync: [{ file: 'clip', status: 'camera-audio' }],
    lanes: [{ ...bed, gainDb: 0 }],
  },
  {
    name: 'a recorder that cannot be read',
    sync: [synced('gone', 0)],
    lanes: [{ ...bed, gainDb: 0 }],
  },
])('an editor gets the sources of $name', ({ sync, lanes }) => {
  expect(liveExportLanes({ video, sync, media })).toEqual(lanes);
});
