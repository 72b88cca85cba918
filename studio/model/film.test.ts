/*
 * Takes films through the model and out again: delivered rows become an edit, which turns into
 * export rows on whole frames, stored JSON and a list of songs. Along the way it checks how file
 * names lead back to footage, and how songs are cut at the film's end. The timeline and label
 * helpers are tested on the same few rows, whose clips end at 1, 3 and 3.25 seconds.
 */
import { expect, test } from 'vitest';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { splitClipAt } from './clip-edits.ts';
import { editFromSelectedClips, exportRows } from './film-rows.ts';
import { formatStudioSeconds, formatTimecode } from './labels.ts';
import { relinkRows } from './shots.ts';
import { bedSong, exportSongs, projectSongs } from './songs.ts';
import { parseStudioEdit, serializeStudioEdit } from './stored-edit.ts';
import { dropGap, nextCut, placeInGap, rulerStep, snapEnd } from './timeline.ts';

/**
 * Not in film order: a row without `start_in_video` counts as 0, so the second one comes first.
 * Its missing duration becomes 1 second, and the 0.1 of the last is raised to 0.25.
 */
const rows = [
  { file: '/b.mp4', start_in_video: 4, duration: 2, duration_source: 1, speed: 0.5 },
  { file: '/a.mp4' },
  { file: '/c.mp4', start_in_video: 6, duration: 0.1 },
];

test('a film is its clip list in the order of the film, and comes back as one', () => {
  const { clips } = editFromSelectedClips(rows, []);
  expect(clips.map(({ name, dur, srcDur }) => [name, dur, srcDur])).toEqual([
    ['a.mp4', 1, Number.POSITIVE_INFINITY],
    ['b.mp4', 2, 1],
    ['c.mp4', 0.25, Number.POSITIVE_INFINITY],
  ]);
  const [, slow] = exportRows({ clips, audio: [], volume: 1 });
  expect(slow).toMatchObject({ file: '/b.mp4', duration: 2, duration_source: 1, speed: 0.5 });
});

test('trimmed clips go to the editors on the frames on which the film cuts', () => {
  const third = { file: '/a.mp4', duration: 10.35 / FILM_FPS };
  const film = editFromSelectedClips(Array<typeof third>(20).fill(third), []);
  const frames = exportRows(film).map(({ duration = 0 }) => duration * FILM_FPS);
  expect(frames).toEqual(frames.map(Math.round));
  const total = frames.reduce((sum, length) => sum + length, 0);
  // Rounding each clip by itself would give 20 × 10 = 200 frames. The cuts are rounded instead, so
  // the lengths vary and still add up to 207.
  expect(total).toBe(20 * 10.35);
});

test('a clip that was only split goes on in the film without a jump', () => {
  const before = { file: '/b.mp4', duration: 145.3 / FILM_FPS };
  const whole = { file: '/a.mp4', start_in_file: 55.2 / FILM_FPS, duration: 4, speed: 0.5 };
  const film = editFromSelectedClips([before, whole], []);
  for (const frames of [154, 160.4, 171.7]) {
    const [, first, second] = exportRows(splitClipAt(frames / FILM_FPS)(film));
    const end = (first?.start_in_file ?? 0) + (first?.duration_source ?? 0);
    // The first part's source end is its start plus `duration_source`, which is duration times
    // speed. Both parts shift with their rounded cuts, so the second begins right there even when
    // the split lies between two frames.
    expect(second?.start_in_file).toBeCloseTo(end, 9);
  }
});

test('a stored film is the same film, clips of unknown length included', () => {
  const edit = editFromSelectedClips(rows, [{ file: '/s.mp3', name: 's.mp3', tlStartSec: 3 }]);
  // JSON writes an infinite `srcDur` as null, so the edits are equal only if parsing makes it
  // infinite again.
  const stored = JSON.parse(JSON.stringify(serializeStudioEdit(edit)));
  expect(parseStudioEdit(stored)).toEqual(edit);
  expect(parseStudioEdit({ clips: 'none' })).toBeNull();
});

const card = (path: string, cloudName?: string) => ({ name: 'C0001.MP4', path, cloudName });

test.each<[string, string, MediaPoolProject['mpClips'], string]>([
  ['the only file of its name', 'C0001.MP4', [card('/A/C0001.MP4')], '/A/C0001.MP4'],
  ['a name with a number in front', '12_C0001.MP4', [card('/A/C0001.MP4')], '/A/C0001.MP4'],
  [
    'no file where two cards have one of that name',
    '/own/C0001.MP4',
    [card('/A/C0001.MP4'), card('/B/C0001.MP4')],
    '/own/C0001.MP4',
  ],
  [
    'the file that went up under that name',
    'C0001 (2).MP4',
    [card('/A/C0001.MP4', 'C0001.MP4'), card('/B/C0001.MP4', 'C0001 (2).MP4')],
    '/B/C0001.MP4',
  ],
])('a clip list leads to %s', (_what, file, mpClips, path) => {
  // Uploaded names are tried before local ones, and a leading number is dropped last. A name that
  // two paths share finds neither, and the row keeps its file.
  expect(relinkRows([{ file }], { mpClips })).toEqual([{ file: path }]);
});

test('a project’s songs play where it has them, and one that is off does not', () => {
  const songs = {
    ...{ songPath: '/1.mp3', song1Enabled: true, songTrimStart: 5, song1Duration: 65 },
    ...{ song2Path: '/2.mp3', song2StartTime: 58, song2TrimEnd: 40, song2FadeIn: 2 },
  };
  const [first, second] = projectSongs(songs);
  // Heard from 5 to 65, the song lasts 60 seconds. The second has no enabled flag, which counts as
  // on.
  expect(first).toMatchObject({ tlStartSec: 0, inSec: 5, durSec: 60 });
  expect(second).toMatchObject({ tlStartSec: 58, inSec: 0, durSec: 40, fadeInSec: 2 });
  expect(projectSongs({ ...songs, song1Enabled: false })).toHaveLength(1);
  // The real length of 30 seconds wins over the 40 that the project noted.
  expect(second && bedSong(second, 30)).toMatchObject({ startTime: 58, trimStart: 0, trimEnd: 30 });

  const film = (duration: number) =>
    exportSongs(editFromSelectedClips([{ file: '/a.mp4', duration }], projectSongs(songs)));
  // The second song starts at 58 in a film of 70, so 12 of its 40 seconds are left.
  expect(film(70).map(({ tlStartSec, inSec, outSec }) => [tlStartSec, inSec, outSec])).toEqual([
    [0, 5, 65],
    [58, 0, 12],
  ]);
  // At 50 seconds the film is over before the second song would start, so that one is left out.
  expect(film(50).map(({ path, durSec }) => [path, durSec])).toEqual([['/1.mp3', 50]]);
});

test('a moved clip lands where its line stood', () => {
  const edit = editFromSelectedClips(rows, []);
  // The clip being moved is the first. Dropped around its own place it stays at 0, and beyond the
  // end it becomes the last of three, at 2.
  const land = (time: number) => placeInGap(dropGap(edit, time), 0);
  // The clips lie from 0 to 1, to 3 and to 3.25.
  expect([0.2, 0.8, 2.5, 9].map(land)).toEqual([0, 0, 1, 2]);
  expect(snapEnd(2.9, 3, 24)).toBe(3);
  expect(snapEnd(2.5, 3, 24)).toBe(2.5);
  expect([24, 4, 400].map(rulerStep)).toEqual([5, 30, 0.25]);
});

test('cuts are found from beside them, not from on them', () => {
  const edit = editFromSelectedClips(rows, []);
  // 0.97 is so close to the cut at 1 that this counts as already reached, and the next is 3.
  expect(nextCut(edit, 0.97, 1)).toBe(3);
  expect(nextCut(edit, 1, -1)).toBe(0);
  expect(nextCut(edit, 3.25, 1)).toBeNull();
});

test('times are written in frames and in seconds', () => {
  // The last time means frame 29, but floating point can put it a hair below, and rounding down
  // would then show 28. The tolerance in `frameAt` prevents that. A negative time reads as zero.
  expect([75.5, -3, 6000, 29 * 0.04].map((time) => formatTimecode(time))).toEqual([
    ...['01:15.12', '00:00.00', '100:00.00', '00:01.04'],
  ]);
  expect([12.5, 4.25].map(formatStudioSeconds)).toEqual(['12.5s', '4.25s']);
});
