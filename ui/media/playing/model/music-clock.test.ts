/*
 * Checks one step of the music clock, 250 ms of wall time from film second 20, against what a
 * player claims to be at.
 */
import { expect, test } from 'vitest';
import type { Song } from '../../../../common/films/songs.ts';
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

// Film second = file second − 10 + 5: 25.2 gives 20.2, and 12 would give 7, so the clock stays at
// 20. Without a player to follow, 250 ms lead to 20.25.
test.each<[string, Partial<HeardSong> | null, number]>([
  ['follows what is heard', { currentTime: 25.2 }, 20.2],
  ['does not believe a player that is at its end too early', { currentTime: 39.9 }, 20.251],
  ['never runs back', { currentTime: 12 }, 20],
  ['waits while a song jumps', { currentTime: 33, seeking: true }, 20],
  ['goes on by itself after the end of a file', { currentTime: 38, ended: true }, 20.25],
  ['goes on by itself between songs', null, 20.25],
])('the clock %s', (_, heard, expected) => {
  const player = heard && { currentTime: 0, seeking: false, ended: false, ...heard };
  const clock = { time: 20, wall: 1000, driver: heard ? 0 : null };
  const next = advanceMusicClock(clock, [song], player ? [player] : [], 1250);
  expect(next).toEqual({ ...clock, time: expected, wall: 1250 });
});
