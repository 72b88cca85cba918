/*
 * Checks which moments fillSlots picks and in what order, using made-up sources in place of real
 * footage. Sharpness is the one measure that differs between frames, so it steers the choice.
 */
import { expect, test } from 'vitest';
import type { Slot } from '../songs/cut-map.ts';
import { fillSlots, type Source } from './moments.ts';

/** A source watched at six frames a second, sharp in the given seconds only. */
const source = (file: string, duration: number, sharp = [0, duration], alike = ''): Source => {
  const frames = Array.from({ length: duration * 6 }, (_, frame) => frame / 6);
  const [from = 0, to = 0] = sharp;
  return {
    ...{ file, section: 'party', slows: false, alike },
    watched: {
      duration,
      sharpness: frames.map((time) => (time >= from && time < to ? 0.1 : 0.001)),
      shake: frames.map(() => 0),
    },
  };
};

/**
 * The kind is made from the length, so cuts of equal length are chosen for as one group.
 */
const slots = (...lengths: number[]): Slot[] =>
  lengths.map((length, index) => ({
    ...{ index, start: 0, end: length, kind: `${length} s`, beats: 4 },
    ...{ section: 'party', section_label: 'Party' },
  }));

// In the second case the 5 second cut chooses first and only a is long enough. That leaves no free
// 2 second stretch in a, so the short cut gets b, and the result returns to slot order.
test.each([
  ['the sharp part is taken', [4], [source('a', 12, [6, 10])], ['a 6']],
  ['long cuts get the long clips', [2, 5], [source('a', 6), source('b', 3)], ['b 0', 'a 0']],
  ['the day keeps its order', [3, 3], [source('a', 4, [0, 1]), source('b', 4)], ['a 0', 'b 0']],
  [
    'other footage comes before a second take',
    [3, 3],
    [source('a', 4, [0, 4], 'g'), source('b', 4, [0, 4], 'g'), source('c', 4, [0, 1])],
    ['a 0', 'c 0'],
  ],
  ['a shot is seen twice rather than missing', [3, 3], [source('a', 4)], ['a 0', 'a 0']],
  ['nothing is long enough', [5], [source('a', 4)], undefined],
])('%s', async (_, lengths, sources, expected) => {
  const moments = await fillSlots(slots(...lengths), sources, []);
  expect(moments?.map((moment) => `${moment.source.file} ${moment.start}`)).toEqual(expected);
});
