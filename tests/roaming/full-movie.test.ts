import { test } from 'vitest';
import { expectNothingFound } from './fixed-row.ts';
import { fullMovie } from './full-movie/player.ts';

test('two couples’ full movies stay whole in an hour of work at random', () =>
  expectNothingFound(fullMovie, { seed: 4197, actions: 2 }));
