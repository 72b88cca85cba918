import { test } from 'vitest';
import { expectNothingFound } from './fixed-row.ts';
import { highlights } from './highlights/player.ts';

test('two couples’ highlights stay whole in an hour of work at random', () =>
  expectNothingFound(highlights, { seed: 3201, actions: 7 }));
