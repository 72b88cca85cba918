/*
 * Checks advanceMusicClock one step at a time, each case starting at 20 s of the film with 250 ms
 * passed on the wall clock.
 */
import { expect, test } from 'vitest';
import type { Song } from '../../../common/films/songs.ts';
import { advanceMusicClock, type HeardSong } from './music-clock.ts';

/** Plays from 10 to 40 s of its file, 5 s into the film. */
const song: Song = {
  path: '/a.mp3',
  name: 'a',
  duration: 60,
  trimStart: 10,
  trimEnd: 40,
  startTime: 5,
  fadeIn: 0,
  fadeOut: 0,
};

// At 27.5 s of the file the film is at 5 + (27.5 - 10) = 22.5 s. At 12 s that gives 7, so 20
// stays; at 41 s it gives 36, cut to the song's end at 5 + 30 = 35.
test.each<[string, Partial<HeardSong> | null, number]>([
  ['follows what is heard', { currentTime: 27.5 }, 22.5],
  ['never runs back', { currentTime: 12 }, 20],
  ['waits while a song jumps', { currentTime: 33, seeking: true }, 20],
  ['stops where the song is cut off', { currentTime: 41 }, 35],
  ['knows that a file held less than it said', { currentTime: 38, ended: true }, 35],
  ['goes on by itself between songs', null, 20.25],
])('the clock %s', (_, heard, expected) => {
  const player = heard && { currentTime: 0, seeking: false, ended: false, ...heard };
  // Without a driver the clock adds the 0.25 s that passed.
  const clock = { time: 20, wall: 1000, driver: heard ? 0 : null };
  const next = advanceMusicClock(clock, [song], player ? [player] : [], 1250);
  expect(next).toEqual({ ...clock, time: expected, wall: 1250 });
});
