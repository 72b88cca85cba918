/*
 * Hands the media-pool player to a fixed-row check, with seed 7 and a list of action names in
 * their order. The names must be spelled as the player's actions spell them, curly apostrophes
 * included.
 */
import { test } from 'vitest';
import { expectNothingFound } from './fixed-row.ts';
import { mediaPool } from './media-pool.ts';

/** Its footage’s folder gets its first name back, and another couple’s clips come to its place. */
const ROW = [
  'Open another project',
  'Tag a clip',
  'Delete the row of a film that failed',
  'Trim a song',
  'Generate a film',
  'Wait for the film',
  'Open the Studio',
  'Rename the footage’s folder',
  'Find the footage in the Studio',
  'Rename the footage’s folder',
  'Find the footage in the Studio',
  'Copy the next card over the footage',
  'Export from the Studio without the footage',
  'Find the footage in the Studio',
  'Export from the Studio',
];

// A name's place is its index in ROW, so a name put in between moves the later ones on.
test('two couples’ media pools and their films in the Studio stay whole in work at random', () =>
  expectNothingFound(mediaPool, {
    seed: 7,
    row: ROW.map((action, place) => ({ place, action })),
  }));
