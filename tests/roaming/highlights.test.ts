/*
 * Runs the highlights player from a fixed seed, with chosen actions at the start of its work.
 */
import { test } from 'vitest';
import { expectNothingFound } from './fixed-row.ts';
import { highlights } from './highlights/player.ts';

const ROW = [
  'Generate right after a shot was moved',
  'Turn a shot',
  'Look at another round and come back',
  'Open another film',
  'Take a step back',
  'Move a border between sections',
  'Take a step back',
  'Look for the footage in the other couple’s folder first',
  'Swap the couples’ folders for a while',
];

// The index becomes the place: the moved shot stands at 0, the steps back at 4 and 6, the swapped
// folders at 8.
test('two couples’ highlights stay whole in an hour of work at random', () =>
  expectNothingFound(highlights, {
    seed: 3201,
    row: ROW.map((action, place) => ({ place, action })),
  }));
