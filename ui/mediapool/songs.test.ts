/*
 * Checks where a film's two songs lie on the timeline, how trims follow the real file lengths, and
 * what undo may bring back. The tests change one shared film store by opening projects, choosing
 * songs, learning lengths or using the music desk, then read the film back from it. The desk takes
 * the new clips together with those they were made from, so clips() is read before each place().
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { openMediaPoolPage } from '../../tests/support/media-pool-page.ts';
import { browseSong, chooseSong, learnSongLength, learnSongLengths } from './editing.ts';
import type { SongTimelineClip } from './model/song-clip.ts';
import { createMusicDesk } from './music/desk.ts';
import { changeFilm, openMediaPool, useMediaPool } from './project.ts';
import { playedSongs, totalMusicSeconds } from './songs.ts';

/**
 * Lengths that the stubbed page reports for each file; a path not listed here has the unknown
 * length null.
 */
const seconds: Record<string, number> = { '/a.wav': 200, '/b.wav': 100, '/c.wav': 50 };

// Vitest runs the returned function after each test, so the stubbed globals do not reach the next
// one.
beforeEach(() => {
  openMediaPoolPage({ getVideoDuration: async (path) => seconds[path] ?? null });
  return () => vi.unstubAllGlobals();
});

/**
 * A function, since each change may put a new film object into the store.
 */
const film = () => useMediaPool.getState().film;

const twoSongs = {
  ...{ songPath: '/a.wav', song1Duration: 200, song2Path: '/b.wav', song2Duration: 100 },
  crossfadeDuration: 4,
};

// The first song ends at 200 and the overlap is min(4, 200, 100) = 4, so the second starts at 196
// and the music lasts 196 + 100 = 296 seconds.
test('the second song of an older project lies where its film plays it, under the crossfade', () => {
  openMediaPool('proj_a', twoSongs);
  expect(film()).toMatchObject({ song2StartTime: 196, song1FadeOut: 4, song2FadeIn: 4 });
  expect(totalMusicSeconds(film())).toBe(296);
  openMediaPool('proj_restored', { ...twoSongs, song1Duration: null, song2Duration: null });
  // The second length comes first on purpose: while the first song's end is unknown there is
  // nothing to follow, and 196 can only come out after the next line.
  learnSongLength('/b.wav', 100);
  learnSongLength('/a.wav', 200);
  expect(film()).toMatchObject({ song2StartTime: 196, song1FadeOut: 4, song2FadeIn: 4 });
  // A project that already gives its first song a start is left as it lies: the second stays at 0
  // and does not go to 150 + 200 - 4 = 346.
  openMediaPool('proj_b', { ...twoSongs, song1StartTime: 150 });
  expect(film()).toMatchObject({ song1StartTime: 150, song2StartTime: 0 });
});

test.each([
  ['played whole', {}, { songTrimStart: 0, songTrimEnd: 200 }],
  ['trimmed', { songTrimStart: 10, songTrimEnd: 90 }, { songTrimStart: 10, songTrimEnd: 90 }],
  ['trimmed beyond its new end', { songTrimStart: 10, songTrimEnd: 230 }, { songTrimEnd: 200 }],
  ['heard only there', { songTrimStart: 220, songTrimEnd: 230 }, { songTrimStart: 0 }],
])('a song that was exported anew to its file, %s', async (_how, trim, heard) => {
  // The project remembers 240 seconds while the file now has 200. A trim end past 200 is cut to
  // it, and a range wholly beyond it, 220 to 230, begins at 0 again.
  openMediaPool('proj_a', { songPath: '/a.wav', song1Duration: 240, songTrimEnd: 240, ...trim });
  await learnSongLengths();
  expect(film()).toMatchObject({ song1Duration: 200, ...heard });
});

test.each([
  ['one after the other', [1, 2] as const, 200],
  ['the second before the first', [2, 1] as const, 200],
])('songs chosen %s follow each other', async (_what, order, start) => {
  // With the order [2, 1] the second song has nothing before it at first, and must still move to
  // 200 once the first is chosen.
  for (const track of order) await chooseSong(track, track === 1 ? '/a.wav' : '/b.wav');
  expect(film()).toMatchObject({ song1StartTime: 0, song2StartTime: start, song2TrimEnd: 100 });
});

test('a second song that nobody moved follows the first, whatever becomes of that', async () => {
  const starts = () => playedSongs(film()).map(({ path, tlStartSec }) => [path, tlStartSec]);
  for (const track of [1, 2] as const) await chooseSong(track, track === 1 ? '/b.wav' : '/c.wav');
  expect(starts()).toEqual([
    ['/b.wav', 0],
    ['/c.wav', 100],
  ]);
  // The first song grows from 100 to 200 seconds, and the second moves along. Switched off, the
  // first no longer counts and the second starts at 0; switched on again, it pushes the second
  // back to 200.
  await chooseSong(1, '/a.wav');
  expect(film().song2StartTime).toBe(200);
  changeFilm({ song1Enabled: false });
  expect([film().song2StartTime, starts()]).toEqual([0, [['/c.wav', 0]]]);
  changeFilm({ song1Enabled: true });
  expect(film().song2StartTime).toBe(200);

  const desk = createMusicDesk();
  // Changes one track's clip and hands over the list it was read from; an empty track stays null.
  const change = (index: number, by: Partial<SongTimelineClip>) => {
    const clips = desk.clips();
    desk.place(
      clips.map((clip, at) => clip && (at === index ? { ...clip, ...by } : clip)),
      clips,
    );
  };
  change(0, { trimEnd: 150 });
  expect(film().song2StartTime).toBe(150);
  // It was moved: what is before it does not matter any more, and the film begins with its first sound.
  change(1, { startTime: 140 });
  // The second song stays at 140 although the first now ends at 120, because its own move has
  // ended the following.
  change(0, { trimEnd: 120 });
  expect(film().song2StartTime).toBe(140);
  // The stored start stays 140, but playedSongs counts from the first sound, 140 - 140 = 0.
  changeFilm({ song1Enabled: false });
  expect([film().song2StartTime, starts()]).toEqual([140, [['/c.wav', 0]]]);
});

test('a song that is chosen after another project was opened is not that one’s', async () => {
  openMediaPoolPage({
    // The other project opens while the file dialog is still up, so the answer arrives for a film
    // that is no longer open.
    selectFile: async () => {
      openMediaPool('proj_b', {});
      return '/a.wav';
    },
  });
  await browseSong(1);
  expect(film().songPath).toBeNull();
});

test('songs that the user lets begin at once stay so, and one that is off gives no music', () => {
  openMediaPool('proj_a', twoSongs);
  const desk = createMusicDesk();
  const clips = desk.clips();
  desk.place(
    clips.map((clip) => clip && { ...clip, startTime: 0 }),
    clips,
  );
  // Reopening must not take the two zero starts for an unplaced project and move the second song
  // to 196.
  openMediaPool('proj_a', film());
  expect([film().song1StartTime, film().song2StartTime]).toEqual([0, 0]);
  changeFilm({ song1Enabled: false });
  expect(totalMusicSeconds(film())).toBe(100);
});

test('a moved song can be put back, but not another one in its place', async () => {
  openMediaPool('proj_a', twoSongs);
  const desk = createMusicDesk();
  const moveFirst = (startTime: number) => {
    const clips = desk.clips();
    const [first, second = null] = clips;
    desk.place([first ? { ...first, startTime } : null, second], clips);
  };
  moveFirst(30);
  // The repeated move changes nothing and must not become a step of its own, or the single undo
  // below would stop at 30.
  moveFirst(30);
  desk.step('undo');
  expect(film().song1StartTime).toBe(0);
  desk.step('redo');
  expect(film().song1StartTime).toBe(30);

  await chooseSong(1, '/c.wav');
  // The remembered move belonged to '/a.wav'. Undo must neither bring that song back nor give
  // '/c.wav' anything but its own end of 50.
  desk.step('undo');
  expect(film()).toMatchObject({ songPath: '/c.wav', song1StartTime: 0, songTrimEnd: 50 });
});

test('a song that is moved before its length is known still plays to its end', async () => {
  const desk = createMusicDesk();
  // Not awaited yet: the clips below are read while the song is on its track but its length is
  // still unknown.
  const chosen = chooseSong(1, '/a.wav');
  const clips = desk.clips();
  await chosen;
  desk.place(
    clips.map((clip) => clip && { ...clip, startTime: 5 }),
    clips,
  );
  // Placing clips from that early reading must not wipe out the 200 seconds learned since, and
  // neither may the undo.
  expect(film()).toMatchObject({ song1StartTime: 5, song1Duration: 200, songTrimEnd: 200 });
  desk.step('undo');
  expect(film()).toMatchObject({ song1StartTime: 0, song1Duration: 200, songTrimEnd: 200 });
});
