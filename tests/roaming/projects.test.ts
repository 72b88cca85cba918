import { test } from 'vitest';
import { expectNothingFound } from './fixed-row.ts';
import { fewProjects } from './projects/player.ts';

test('two couples’ films and notes stay theirs in an hour of sending, renaming and deleting', () =>
  expectNothingFound(fewProjects, { seed: 1, actions: 8 }));
