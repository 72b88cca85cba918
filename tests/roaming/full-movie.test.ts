/*
 * Plays three named actions in a fixed order; the seed, an action's place and its name settle the
 * choices made within it.
 */
import { test } from 'vitest';
import { expectNothingFound } from './fixed-row.ts';
import { fullMovie } from './full-movie/player.ts';

const ROW = [
  'Add a Live chapter with a recorder, and prepare it behind another movie',
  'Export a chapter',
  'Watch the ceremony while it is exported',
];

test('two couples’ full movies stay whole in an hour of work at random', () =>
  expectNothingFound(fullMovie, {
    seed: 4197,
    row: ROW.map((action, place) => ({ place, action })),
  }));
