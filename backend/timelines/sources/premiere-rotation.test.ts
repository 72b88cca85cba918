/*
 * Checks how a clip's given rotation is corrected for the turn its file already carries. Stream
 * data goes straight into the calculation first; then a generated clip runs through the whole
 * preparation, with its file probed, with its facts already attached, and with the file absent.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { makeNumberedClip } from '../../../tests/support/clips.ts';
import { compensationFromProbe, preparePremiereRotations } from './premiere-rotation.ts';
import { preparePremiereTiming } from './premiere-timing.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-rotation-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

// The first row carries both sources of a turn: side data wins over the `rotate` tag. 45 is no
// quarter turn, so nothing is undone.
test.each([
  [{ side_data_list: [{}, { rotation: -90 }], tags: { rotate: '180' } }, 270],
  [{ side_data_list: [{ rotation: 90 }] }, 90],
  [{ tags: { rotate: '90' } }, 270],
  [{ side_data_list: [{ rotation: 45 }] }, 0],
  [{}, 0],
])('what undoes %j', (stream, degrees) => {
  expect(compensationFromProbe({ streams: [stream] })).toBe(degrees);
});

test('the rotation that a clip was given stands in place of its file’s', async () => {
  const file = await makeNumberedClip(folder, 'upright.mp4', { frames: 25, rotation: 90 });
  const clips = ['0', 360, 90, 180, 45, null, undefined, ' '].map((rotation) => ({
    file,
    rotation,
  }));
  // The file's 90 is undone by adding 270: 180 becomes 450, which wraps to 90. Values that are
  // absent or no quarter turn come back unchanged.
  const turned = [270, 270, 0, 90, 45, null, undefined, ' '];
  const rotations = (records: { rotation?: unknown }[]) => records.map(({ rotation }) => rotation);
  expect(rotations(await preparePremiereRotations(clips))).toEqual(turned);
  // What was read with the rest of the file's facts is not read again.
  const probe = () => Promise.reject(new Error('read twice'));
  const known = await preparePremiereTiming(clips);
  expect(rotations(await preparePremiereRotations(known, { probe }))).toEqual(turned);
  const lost = [{ file: join(folder, 'lost.mp4'), rotation: 0 }];
  expect(await preparePremiereRotations(lost)).toEqual(lost);
});
