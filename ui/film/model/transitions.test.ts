/*
 * Checks snapping to stops, finding turns in the music, and measuring the audible and used parts
 * of a song. Loudness and waveforms are synthetic, built by `energy` from a short plan and by
 * `song` from spans in seconds, so each expected time follows from the input.
 */
import { expect, test } from 'vitest';
import { audibleRange, songEnergy, usedPoints } from './song-energy.ts';
import { energyTransitions, musicTransitions, snapToStops } from './transitions.ts';

test.each([
  ['the later of two as near', 10, [9, 11], {}, 11],
  ['one just within reach', 10, [8.8], {}, 8.8],
  ['none beyond it', 10, [8.7, 11.3], {}, 10],
  ['none outside the bounds', 10, [9.5], { min: 9.8 }, 10],
  ['from the bound, when the value lies outside', 1, [3.5], { min: 3 }, 3.5],
  ['nothing unknown', 10, [Number.NaN], {}, 10],
])('a boundary snaps to %s', (_what, value, stops, bounds, expected) => {
  expect(snapToStops(value, stops, { reach: 1.2, ...bounds })).toBe(expected);
});

/** A song's loudness, a level a second: "8x60 2x5" is loud for a minute, then soft. */
const energy = (plan: string): number[] =>
  plan.split(' ').flatMap((part) => {
    const [level = 0, seconds = 0] = part.split('x').map(Number);
    return Array(seconds).fill(level / 10);
  });

test('the music turns where it grows quiet for a moment', () => {
  // With 180 values over 179 s an index equals its second. The smoothed level is lowest against
  // both sides at about 92, inside the dip from 90 to 98.
  const [only, ...others] = energyTransitions(energy('8x90 1x8 8x82'), 179);
  expect(only?.time).toBeGreaterThan(88);
  expect(only?.time).toBeLessThan(98);
  expect(others).toEqual([]);
  // Dips come every 20 s, but turns must be 1199 / 18 ≈ 66.6 s apart, and the search stops at 14.
  const breathing = energyTransitions(energy(Array(60).fill('8x12 1x8').join(' ')), 1199);
  expect(breathing).toHaveLength(14);
  const gaps = breathing.slice(1).map(({ time }, index) => time - Number(breathing[index]?.time));
  expect(Math.min(...gaps)).toBeGreaterThanOrEqual(1199 / 18);
  // Unbroken silence has no louder moment before it to fall from.
  expect(energyTransitions(energy('0x200'), 199)).toEqual([]);
});

test('known segments decide alone, even when none is a turn', () => {
  // Only starts after 1 s and before 99.5 s count, which leaves 40.
  const segments = [0.5, 40, 99.7].map((start) => ({ start, end: start + 1, label: 'verse' }));
  const dip = energy('8x50 1x5 8x45');
  expect(musicTransitions(segments, dip, 100)).toEqual([{ time: 40, label: 'verse' }]);
  expect(musicTransitions(segments.slice(0, 1), dip, 100)).toEqual([]);
  expect(musicTransitions([], dip, 100)).not.toEqual([]);
});

/** A hundred points a second, audible where it says so. */
const song = (seconds: number, ...sounds: [from: number, to: number][]): Float32Array =>
  Float32Array.from({ length: seconds * 200 }, (_, at) =>
    sounds.some(([from, to]) => at >= from * 200 && at < to * 200) ? -0.5 : 0,
  );

// The click lasts 0.03 s, three points, and must not count as the song's beginning.
test.each([
  ['begins and ends with its sound', song(10, [2, 4], [6, 9]), { start: 2, end: 9 }],
  ['does not begin with a click', song(10, [1, 1.03], [2, 4]), { start: 2, end: 4 }],
  ['is silent but for a click', song(10, [1, 1.03]), null],
  ['is silent', song(10), null],
  ['is not known', null, null],
])('a song that %s', (_what, pairs, expected) => {
  expect(audibleRange(pairs, 10)).toEqual(expected);
});

test('a trimmed song is as loud as its used part', () => {
  const trimmed = { duration: 10, trimStart: 2, trimEnd: 4 };
  const used = usedPoints(
    { path: '', name: '', startTime: 0, fadeIn: 0, fadeOut: 0, ...trimmed },
    1000,
  );
  // A thousand points over 10 s put the trims, 2 s and 4 s, at 200 and 400. Sound begins at 3 s,
  // so the first half of the used part is silent.
  expect(used).toEqual({ from: 200, to: 400 });
  expect(songEnergy(song(10, [3, 10]), used)).toEqual([
    ...Array(100).fill(0),
    ...Array(100).fill(0.5),
  ]);
});
