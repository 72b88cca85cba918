/*
 * Runs the small projects player with seed 1 through a set row of eight actions, each of them
 * found by its name and given its index as place.
 */
import { test } from 'vitest';
import { expectNothingFound } from './fixed-row.ts';
import { fewProjects } from './projects/player.ts';

const ROW = [
  'Make a film anew',
  'Open a film by its row',
  'Delete a film',
  'Open a film by its row',
  'The drive is unplugged',
  'All is there again',
  'Watch a film',
  'Note something about a couple',
];

test('two couples’ films and notes stay theirs in an hour of sending, renaming and deleting', () =>
  expectNothingFound(fewProjects, {
    seed: 1,
    row: ROW.map((action, place) => ({ place, action })),
  }));
