/*
 * Checks how the two-song list changes as songs are chosen, read, joined, swapped, removed or
 * rewritten. Most cases build their songs the way a film does: a file is chosen first and its
 * length arrives later, which lays the second song anew. Expected places are the start and both
 * fades, so a join shows up as the first song's fade-out and the second one's fade-in.
 */
import { expect, test } from 'vitest';
import type { Song } from '../../../common/films/songs.ts';
import {
  songsOverlap,
  withDuration,
  withJoin,
  withoutSong,
  withSongAt,
  withSongRewritten,
  withSongsSwapped,
} from './song-list.ts';

/**
 * Choosing comes before reading, because withDuration changes just the songs whose path is already
 * in the list.
 */
const added = (songs: Song[], index: number, path: string, duration: number): Song[] =>
  withDuration(withSongAt(songs, index, path), path, duration);

const first = (seconds: number) => added([], 0, '/music/First.Light.mp3', seconds);
/**
 * The backslashes check that a name is also cut out of a Windows path; the dot in First.Light
 * checks that only the last extension goes.
 */
const both = (one: number, other: number) => added(first(one), 1, 'C:\\music\\Last.wav', other);

const places = (songs: Song[]) =>
  songs.map(({ name, startTime, fadeIn, fadeOut }) => [name, startTime, fadeIn, fadeOut]);

// Swapping 10 s and 3 s joins them for half of the shorter, 1.5 s, while the outer fades of 2 s
// stay as they were. In the cases with an unread song, the wanted join survives in that song's
// fadeOut until a length is known: 5 s then becomes 4 with a song of 8 s.
test.each<[string, Song[], unknown[]]>([
  [
    'a second song joins the first for 2 s',
    both(60, 30),
    [
      ['First.Light', 0, 0, 2],
      ['Last', 58, 2, 0],
    ],
  ],
  [
    'or for half of a short one',
    both(3, 30),
    [
      ['First.Light', 0, 0, 1.5],
      ['Last', 1.5, 1.5, 0],
    ],
  ],
  [
    'also when it was chosen before the length of the first was known',
    withDuration(withSongAt(withSongAt([], 0, '/a.mp3'), 1, '/b.mp3'), '/a.mp3', 60),
    [
      ['a', 0, 0, 2],
      ['b', 58, 2, 0],
    ],
  ],
  [
    'a second song fades in for no longer than it lasts',
    both(60, 1),
    [
      ['First.Light', 0, 0, 2],
      ['Last', 58, 1, 0],
    ],
  ],
  [
    'songs swap their places',
    withSongsSwapped(both(10, 3)),
    [
      ['Last', 0, 2, 1.5],
      ['First.Light', 1.5, 1.5, 2],
    ],
  ],
  ...[90, 20].map((seconds): [string, Song[], unknown[]] => [
    `the second song follows another first one of ${seconds} s`,
    added(both(60, 30), 0, '/new.mp3', seconds),
    [
      ['new', 0, 0, 2],
      ['Last', seconds - 2, 2, 0],
    ],
  ]),
  ...[
    [90, 5, 5],
    [8, 5, 4],
    [90, 0, 0],
  ].map(([seconds = 0, wanted = 0, join]): [string, Song[], unknown[]] => [
    `a join of ${wanted} s stays with another first song of ${seconds} s`,
    added(withSongAt(withJoin(both(60, 30), wanted), 0, '/unread.mp3'), 0, '/new.mp3', seconds),
    [
      ['new', 0, 0, join],
      ['Last', seconds - (join ?? 0), join, 0],
    ],
  ]),
  ['what is left begins the film', withoutSong(both(60, 30), 0), [['Last', 0, 0, 0]]],
  ['a second song alone is the first', added([], 1, '/a.mp3', 5), [['a', 0, 0, 0]]],
  ['there is no third', withSongAt(first(9), 2, '/b.mp3'), [['First.Light', 0, 0, 0]]],
])('%s', (_, songs, expected) => {
  expect(places(songs)).toEqual(expected);
});

test('a second song follows a first one that does not begin the film', () => {
  // The first song now ends at 80 s, so a join of 2 s begins at 78.
  const late = first(60).map((song) => ({ ...song, startTime: 20 }));
  expect(withSongAt(late, 1, '/b.mp3')[1]?.startTime).toBe(78);
});

test('the same file chosen again is read anew', () => {
  expect(withSongAt(first(9), 0, '/music/First.Light.mp3')[0]?.selectionRevision).toBe(2);
});

test('songs end with the longest film', () => {
  expect(first(1500)[0]?.trimEnd).toBe(1200);
  // The second song starts at 698 s, which leaves 502 of the film's 1200 s for it.
  const [, second] = both(700, 900);
  expect([second?.startTime, second?.trimEnd]).toEqual([698, 502]);
});

test('a length within a few hundredths is no news', () => {
  const songs = first(60);
  // The very same array must come back, not an equal copy: 0.04 s is below the tolerance of 0.05.
  expect(withDuration(songs, '/music/First.Light.mp3', 60.04)).toBe(songs);
});

// A wish for 90 s is held to 30, the length of the shorter song, which then plays wholly within
// the first.
test.each([
  [0, 60, 0],
  [5, 55, 5],
  [90, 30, 30],
])('a join of %d s', (wanted, startTime, overlap) => {
  const joined = withJoin(both(60, 30), wanted);
  expect(joined[1]?.startTime).toBe(startTime);
  expect([joined[0]?.fadeOut, joined[1]?.fadeIn, songsOverlap(joined)]).toEqual(
    Array(3).fill(overlap),
  );
});

test('songs that were moved apart do not overlap, whichever comes first', () => {
  // The first song runs from 100 to 160 s and the second from 0 to 30, so the difference is -70
  // and is raised to 0.
  const apart = both(60, 30).map((song, index) => ({ ...song, startTime: index ? 0 : 100 }));
  expect(songsOverlap(apart)).toBe(0);
});

// The expected numbers are the new trimStart and trimEnd and the second song's start. A cut from 5
// to 40 s that loses 10 s at its end pulls the second song from 33 to 23. A trimStart of 50 does
// not fit into 30 s, so it returns to 0.
test.each<[string, Partial<Song>, number, number[]]>([
  ['plays to its new end', {}, 80, [0, 80, 78]],
  ['keeps its cut', { trimStart: 5, trimEnd: 40 }, 80, [5, 40, 33]],
  ['loses what a shorter file does not have', { trimStart: 5, trimEnd: 40 }, 30, [5, 30, 23]],
  ['begins anew in a file that ends before', { trimStart: 50 }, 30, [0, 30, 28]],
])('a song that was exported anew %s', (_does, cut, duration, expected) => {
  const file = { size: 2, mtimeMs: 2 };
  const [one, other] = both(60, 30) as [Song, Song];
  const song = { ...one, ...cut };
  // The second one joins it for 2 s.
  const before = [song, { ...other, startTime: song.trimEnd - song.trimStart - 2 }];
  const [now, next] = withSongRewritten(before, song.path, { file, duration });
  expect([now?.trimStart, now?.trimEnd, next?.startTime]).toEqual(expected);
  expect(now).toMatchObject({ file, duration, selectionRevision: 2 });
  // The other path keeps its length and revision; just its place in the film follows the rewritten
  // song.
  expect(next).toMatchObject({ duration: 30, selectionRevision: 1 });
});
