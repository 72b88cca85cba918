/*
 * Runs the edit functions on small films built in memory, where each change takes an edit and
 * gives one back. The clips come from one helper with fixed defaults, so a table row names just
 * what differs before and after. Covered are the limits of speed and trimming, the arithmetic of
 * splits and replaced shots, and changes without effect, which must return the same object. The
 * last test looks clips up by film time.
 */
import { expect, test } from 'vitest';
import {
  appendClip,
  type EditChange,
  moveClip,
  removeClip,
  replaceClipSource,
  setClipSpeed,
  splitClipAt,
  trimClipEnd,
  trimClipStart,
} from './clip-edits.ts';
import { editDuration, locateFilmTime, type StudioClip, type StudioEdit } from './edit.ts';

/**
 * By default a clip shows seconds 1 to 3 of a source that ends at 5: `srcDur` counts from `in`,
 * not from the beginning of the file.
 */
const clip = (id: string, more: Partial<StudioClip> = {}): StudioClip => ({
  ...{ id, file: `/${id}.mp4`, name: `${id}.mp4`, in: 1, dur: 2, srcDur: 4 },
  ...{ speed: 1, section: null, stabilize: false },
  ...more,
});

const film = (...clips: StudioClip[]): StudioEdit => ({ clips, audio: [], volume: 1 });
const shot = (duration: number) => ({ path: '/shot.mp4', name: 'Shot', duration });
const endless = Number.POSITIVE_INFINITY;

// Trims are given in seconds of the film, and the source moves by that times the speed: at speed
// 2, one second off the start takes `in` from 1 to 3 and `srcDur` from 4 to 2.
test.each<[string, Partial<StudioClip>, EditChange, Partial<StudioClip>]>([
  ['is slowed over the same stretch', {}, setClipSpeed('sc_1', 0.5), { in: 1, dur: 4, speed: 0.5 }],
  ['has a fastest speed', {}, setClipSpeed('sc_1', 10), { dur: 0.5, speed: 4 }],
  ['has a slowest speed', {}, setClipSpeed('sc_1', 0.01), { dur: 20, speed: 0.1 }],
  [
    'begins no earlier than its source',
    {},
    trimClipStart('sc_1', -9),
    { in: 0, dur: 3, srcDur: 5 },
  ],
  ['keeps a quarter of a second', {}, trimClipStart('sc_1', 9), { in: 2.75, dur: 0.25 }],
  [
    'moves through its source at its speed',
    { speed: 2 },
    trimClipStart('sc_1', 1),
    { in: 3, dur: 1, srcDur: 2 },
  ],
  ['ends with what it may use', {}, trimClipEnd('sc_1', 9), { dur: 4 }],
  ['has no end where nobody knows it', { srcDur: endless }, trimClipEnd('sc_1', 99), { dur: 101 }],
  [
    'gives its moment to the middle of a longer shot',
    {},
    replaceClipSource('sc_1', shot(10)),
    { file: '/shot.mp4', in: 4, dur: 2, srcDur: 6 },
  ],
  [
    'gives its moment to a shorter shot',
    {},
    replaceClipSource('sc_1', shot(1)),
    { in: 0, dur: 1, srcDur: 1 },
  ],
  [
    'gives its moment to a shot of unknown length',
    {},
    replaceClipSource('sc_1', shot(0)),
    { in: 0, dur: 2, srcDur: endless },
  ],
])('a clip %s', (_what, before, change, after) => {
  expect(change(film(clip('sc_1', before))).clips).toMatchObject([after]);
});

test('a split makes two clips of one, which play on without a jump', () => {
  const before = film(clip('sc_3', { speed: 0.5 }), clip('sc_7'));
  const after = splitClipAt(0.5)(before);
  // The new number is one beyond the highest in the whole film, 7, so it cannot meet the id of a
  // later clip.
  expect(after.clips.map(({ id }) => id)).toEqual(['sc_3', 'sc_8', 'sc_7']);
  // Half a second of film at speed 0.5 uses 0.25 of the source: 1 + 0.25 = 1.25, and 4 - 0.25 =
  // 3.75 remain.
  expect(after.clips[1]).toMatchObject({ in: 1.25, dur: 1.5, srcDur: 3.75 });
  expect(editDuration(after)).toBe(4);
});

test('a shot comes to the end of the film, at most three seconds from its middle', () => {
  const added = (duration: number) => appendClip(shot(duration))(film()).clips[0];
  // Three seconds from the middle of ten begin at (10 - 3) / 2 = 3.5.
  expect(added(10)).toMatchObject({ id: 'sc_1', in: 3.5, dur: 3, srcDur: 6.5 });
  expect(added(2)).toMatchObject({ in: 0, dur: 2 });
  expect(added(0)).toMatchObject({ in: 0, dur: 3, srcDur: endless });
});

test.each<[string, EditChange]>([
  ['a split near a cut', splitClipAt(2.2)],
  ['a split at the end', splitClipAt(4)],
  ['a clip that is not there', removeClip('sc_9')],
  ['a move to its own place', moveClip('sc_1', -3)],
  ['the speed that it has', setClipSpeed('sc_1', 1)],
  ['a trim against its limit', trimClipEnd('sc_2', 1)],
])('%s changes nothing', (_what, change) => {
  // The second clip already uses all of its source, so its end cannot move out. A split at 2.2
  // would leave a first part of 0.2 seconds, under the minimum of 0.25.
  const before = film(clip('sc_1'), clip('sc_2', { srcDur: 2 }));
  expect(change(before)).toBe(before);
});

test('every time of the film, and beyond it, has its clip', () => {
  const edit = film(clip('sc_1'), clip('sc_2'));
  const placeAt = (time: number) => {
    const place = locateFilmTime(edit, time);
    return place && [place.clip.id, place.offset];
  };
  /** Reached frame by frame. */
  const steppedTo = 1.999999999999;
  // The stepped time is within the tolerance before the cut at 2, so it belongs to the second
  // clip, with its offset raised to 0.
  expect([-1, 1.5, 2, steppedTo, 9].map(placeAt)).toEqual([
    ['sc_1', 0],
    ['sc_1', 1.5],
    ['sc_2', 0],
    ['sc_2', 0],
    ['sc_2', 2],
  ]);
  expect(locateFilmTime(film(), 0)).toBeNull();
});
