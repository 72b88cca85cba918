/*
 * Checks where dragSongs leaves songs, and which guide it reports, for drags that catch, hit a
 * limit or shorten a fade. The drag helper fills in a body drag of the first song with a reach of
 * 1.5 s, so a case names just what it changes.
 */
import { expect, test } from 'vitest';
import type { Song } from '../../../common/films/songs.ts';
import { dragSongs, type SongDrag } from './song-drag.ts';

const song = (changes: Partial<Song> = {}): Song => ({
  path: '/music/a.mp3',
  name: 'a',
  duration: 100,
  trimStart: 10,
  trimEnd: 40,
  startTime: 0,
  fadeIn: 0,
  fadeOut: 0,
  volume: 1,
  ...changes,
});

/** Two songs of 30 s, with a gap from 30 to 50 s. */
const pair = [song(), song({ startTime: 50 })];
/**
 * Out of reach of the edges in these cases, so the playhead catches nothing unless a test places
 * it.
 */
const FAR = 1000;

const drag = (changes: Partial<SongDrag>, songs = pair, playhead = FAR) => {
  const whole: SongDrag = { part: 'body', index: 0, moved: [0], by: 0, ...changes };
  return dragSongs(songs, whole, { playhead, reach: 1.5 });
};

// At 19 s the song would end at 49, within reach of 50, so it moves on to 20. Cut down to half a
// second, its end at 0.5 s is near the film's start too, but catching there needs a trimEnd of 10,
// below the least 10.5, so the guide stays null.
test.each<[string, Partial<SongDrag>, Partial<Song>, number | null]>([
  ['an end catches on the next song', { by: 19 }, { startTime: 20 }, 50],
  ['nothing catches out of reach', { by: 18 }, { startTime: 18 }, null],
  ['a start stays in the film', { by: -5 }, { startTime: 0 }, 0],
  ['a film has an end', { by: 5000 }, { startTime: 1170 }, 1200],
  ['the rest stays in place', { part: 'start', by: 5 }, { trimStart: 15, startTime: 5 }, null],
  ['half a second stays', { part: 'start', by: 500 }, { trimStart: 39.5, startTime: 29.5 }, null],
  ['half a second stays', { part: 'end', by: -500 }, { trimEnd: 10.5 }, null],
  ['a song has an end', { part: 'end', by: 500 }, { trimEnd: 100 }, null],
  ['an end catches', { part: 'end', by: 21 }, { trimEnd: 60 }, 50],
  ['a fade is as long as the song', { part: 'fade-in', by: 500 }, { fadeIn: 30 }, null],
  ['a fade-out grows leftwards', { part: 'fade-out', by: -4 }, { fadeOut: 4 }, null],
  ['a volume ends at silence', { part: 'volume', by: -3 }, { volume: 0 }, null],
  ['a press alone changes nothing', { by: 0 }, {}, null],
])('%s: %o', (_, changes, expected, guide) => {
  const dragged = drag(changes);
  expect(dragged).toEqual({ songs: [{ ...pair[0], ...expected }, pair[1]], guide });
});

test('the nearer edge catches, and the start when both are as near', () => {
  const others = [song(), song({ startTime: 60, trimEnd: 30 })];
  // The song's ends come to 9 and 39 s, between a playhead and the next song's start.
  expect(drag({ by: 9 }, [song(), song({ startTime: 40 })], 8.5).songs[0]?.startTime).toBe(8.5);
  // The start is 1.4 s from the playhead, the end just 1 s from the next song, so the end wins.
  expect(drag({ by: 9 }, [song(), song({ startTime: 40 })], 7.6).songs[0]?.startTime).toBe(10);
  // Both are 1 s away; the sort is stable and the start is listed first.
  expect(drag({ by: 9 }, [song(), song({ startTime: 40 })], 8).songs[0]?.startTime).toBe(8);
  expect(drag({ by: 9 }, others, 8).guide).toBe(8);
});

test('songs moved together keep their distance and stop at both ends of the film', () => {
  const apart = [song({ startTime: 5 }), song({ startTime: 50 })];
  const starts = (by: number) =>
    drag({ moved: [0, 1], by }, apart).songs.map(({ startTime }) => startTime);
  expect(starts(-4)).toEqual([0, 45]);
  // The earliest start comes to 2 s, beyond the reach of 1.5; by -4 it came to 1 s and caught at
  // 0.
  expect(starts(-3)).toEqual([2, 47]);
  expect(starts(-90)).toEqual([0, 45]);
  // The later song ends at 80 s, which leaves room for 1120 s, and both move by that much.
  expect(starts(9000)).toEqual([1125, 1170]);
});

test('a shorter song keeps only the fades that fit', () => {
  const faded = [song({ fadeIn: 20, fadeOut: 8 })];
  expect(drag({ part: 'end', by: -25 }, faded).songs[0]).toMatchObject({
    trimEnd: 15,
    fadeIn: 5,
    fadeOut: 5,
  });
});

test('a file longer than a film never plays past its end', () => {
  const long = [song({ duration: 4000, trimStart: 100, trimEnd: 1300 })];
  // 1200 s from trimStart 100 is 1300, although the file goes on to 4000.
  expect(drag({ part: 'end', by: 600 }, long).songs[0]?.trimEnd).toBe(1300);
  expect(drag({ part: 'start', by: -60 }, long).songs[0]?.trimStart).toBe(100);
});
