/*
 * Checks that beats heard in single songs end up at the right film times in one map, and when
 * there is no map at all. Songs and evenly spaced beats are made up by two helpers, so the
 * expected times can be worked out by hand. The last test covers the signature that tells whether
 * music sounds the same.
 */
import { expect, test } from 'vitest';
import type { Song } from '../../../common/films/songs.ts';
import { musicSignature } from '../../media/playing/model/song-lengths.ts';
import { buildBeatMap, songBeatGrid } from './beat-map.ts';

const song = (path: string, more: Partial<Song> = {}): Song => ({
  path,
  name: path,
  duration: 60,
  trimStart: 0,
  trimEnd: 0,
  startTime: 0,
  fadeIn: 0,
  fadeOut: 0,
  ...more,
});
/**
 * Both ends are included: 0 to 60 in steps of 0.5 gives 121 beats.
 */
const steady = (from: number, to: number, step = 0.5) =>
  Array.from({ length: Math.round((to - from) / step) + 1 }, (_none, index) => from + index * step);

test('a trimmed and moved song brings its beats along', () => {
  // Film time is song time minus 10 plus 5, so the beat at 10 comes first, at 5, and the 60
  // seconds left end at 65.
  const moved = song('/a', { duration: 70, trimStart: 10, startTime: 5 });
  const map = buildBeatMap([moved], { '/a': { bpm: 120, beats: steady(0, 70) } });
  expect(map?.beats[0]).toBe(5);
  expect(map?.beats).toContain(7);
  expect(map).toMatchObject({ multi_song: false, duration: 65 });
});

// An overlap from 58 to 60 is shared at its middle, 59. In a gap each song keeps its own end or
// start.
test.each([
  ['overlap', 58, 59, 59],
  ['leave a gap', 65, 60, 65],
])('two songs that %s hand over once', (_case, startTime, firstEnds, secondBegins) => {
  const beats = steady(0, 60);
  const songs = [song('/a'), song('/b', { startTime })];
  const map = buildBeatMap(songs, { '/a': { bpm: 120, beats }, '/b': { bpm: 90, beats } });
  expect(map?.music_regions).toEqual([
    { source: 0, start: 0, end: firstEnds, bpm: 120 },
    { source: 1, start: secondBegins, end: startTime + 60, bpm: 90 },
  ]);
  // Both songs have a beat at 59 in the overlap, and one of them has to go. The -1 gives the first
  // beat a gap as well.
  const gaps = map?.beats.map((beat, index, all) => beat - (all[index - 1] ?? -1)) ?? [];
  expect(Math.min(...gaps)).toBeGreaterThan(0.035);
});

test('bars stand in for beats that were hardly heard, as far as the song goes', () => {
  // Bars two seconds apart at 120 bpm hold four beats each; carried on to 0 and 20 in steps of
  // 0.5, that makes 41.
  const grid = songBeatGrid({ bpm: 120, beats: [1, 2], downbeats: [10, 12, 14] }, 20);
  expect([grid[0], grid.at(-1), grid.length]).toEqual([0, 20, 41]);
});

test('no map without an analysis of every song, or with too few beats', () => {
  const heard = { bpm: 120, beats: steady(0, 60) };
  expect(buildBeatMap([song('/a'), song('/b')], { '/a': heard })).toBeNull();
  expect(buildBeatMap([song('/a')], { '/a': { ...heard, placeholder: true } })).toBeNull();
  expect(buildBeatMap([song('/a')], { '/a': { bpm: 120, beats: [1, 2, 3] } })).toBeNull();
});

test('only what is heard changes the signature of the music', () => {
  const plain = song('/a');
  expect(musicSignature([{ ...plain, name: 'b', trimEnd: 60, volume: 1 }])).toBe(
    musicSignature([plain]),
  );
  expect(musicSignature([{ ...plain, volume: 0.5 }])).not.toBe(musicSignature([plain]));
});
