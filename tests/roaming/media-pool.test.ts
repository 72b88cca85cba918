import { test } from 'vitest';
import { expectNothingFound } from './fixed-row.ts';
import { mediaPool } from './media-pool.ts';

test('two couples’ media pools and their films in the Studio stay whole in work at random', () =>
  expectNothingFound(mediaPool, { seed: 7, actions: 8 }));
