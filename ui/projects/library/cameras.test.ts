/*
 * Pins down the footage limits, the grouping of files into cameras and the merging of found
 * cameras into existing ones. The cases sit on the borders of the rules: totals just at or past a
 * limit, lengths that are unknown, and files that turn up twice. Plain objects stand for the
 * footage, so nothing is read from disk.
 */
import { expect, test } from 'vitest';
import type { MulticamCamera } from '../../../common/projects/full-movie-project.ts';
import {
  addDetectedCameras,
  checkCameraFootageLimits,
  checkSingleFootageLength,
  detectCamerasFromFolders,
  findSharedCameraFile,
} from './cameras.ts';

// Six files of 900 seconds are also too long at 5400, yet the count is reported, since it is
// checked first. Totals of exactly 600 and 3600 still pass.
test.each<[number[], boolean, string | null]>([
  [[900, 900, 900, 900, 900, 900], true, 'too_many_files'],
  [[100, 100, 100, 100, 100], true, 'too_short'],
  [[100, 0], false, 'duration_unknown'],
  [[3600, 1], true, 'too_long'],
  [[3600], false, null],
  [[600], false, null],
  [[], false, null],
])('a camera with files of %j seconds: blocked %s, %s', (durations, blocked, reason) => {
  const info = Object.fromEntries(durations.map((duration, index) => [`f${index}`, { duration }]));
  const paths = Object.keys(info);
  // Each path goes in twice along with an empty one: if repeats counted, the single file of 3600
  // seconds would add up to 7200 and be blocked.
  expect(checkCameraFootageLimits([...paths, ...paths, ''], info)).toMatchObject({
    blocked,
    reason,
  });
});

test('a single file must be long enough, when its length is known', () => {
  const info = { short: { duration: 599 }, long: { duration: 9000 } };
  const reasons = ['short', 'long', 'other', null].map((path) =>
    checkSingleFootageLength(path, info),
  );
  expect(reasons.map(({ blocked, reason }) => [blocked, reason])).toEqual([
    [true, 'too_short'],
    [false, null],
    [false, 'duration_unknown'],
    [false, null],
  ]);
});

const clip = (path: string, duration = 700) => ({ path, name: path, duration });

test('folders are cameras when there are few of them and their footage is a camera’s', () => {
  // Four groups just fit the limit. The 500-second folder drops out before numbering, so the ids
  // have no gap, and the last clip is grouped by its cameraId instead of its folder.
  const found = detectCamerasFromFolders([
    clip('/w/A/1.mp4'),
    clip('/w/short/1.mp4', 500),
    clip('C:\\w\\B\\1.mp4'),
    clip('/w/A/2.mp4'),
    { ...clip('/w/other/3.mp4'), cameraId: 'c' },
  ]);
  expect(found).toEqual([
    { id: 'shared_0', name: 'Camera A', role: 'primary', files: ['/w/A/1.mp4', '/w/A/2.mp4'] },
    { id: 'shared_1', name: 'Camera B', role: 'wide', files: ['C:\\w\\B\\1.mp4'] },
    { id: 'shared_2', name: 'Camera C', role: 'wide', files: ['/w/other/3.mp4'] },
  ]);
  const sixFolders = [1, 2, 3, 4, 5, 6].map((folder) => clip(`/w/${folder}/1.mp4`));
  expect(detectCamerasFromFolders(sixFolders)).toEqual([]);
});

test('found cameras fill the empty ones first and bring no file twice', () => {
  const camera = (id: string, files: string[]): MulticamCamera => ({
    id,
    name: id,
    role: 'wide',
    files,
  });
  const cameras = [camera('a', ['1']), camera('b', [])];
  const detected = [camera('x', ['1']), camera('y', ['1', '2']), camera('z', ['3'])];
  // Camera x brings nothing new, y keeps only “2” and fills the empty b, and z finds no empty
  // camera, so it is appended third and renamed to C.
  expect(addDetectedCameras(cameras, detected)).toEqual([
    camera('a', ['1']),
    camera('b', ['2']),
    { ...camera('z', ['3']), name: 'Camera C' },
  ]);
  expect(cameras[1]?.files).toEqual([]);
  // The repeat of “1” inside camera a does not count as shared; its appearance in b does.
  expect(findSharedCameraFile([camera('a', ['1', '1']), camera('b', ['2', '1'])])).toBe('1');
  expect(findSharedCameraFile([camera('a', ['1', '1']), camera('b', ['2'])])).toBeNull();
});
