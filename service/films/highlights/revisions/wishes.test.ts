/*
 * Checks what readWishes makes of whole notes, from the text to the list of wishes, against one
 * small round that all rows share. Each row holds a note and the wishes expected of it, in order.
 * The comparison is toMatchObject: a field that a row leaves out may have any value, but the
 * number of wishes must agree.
 */
import { expect, test } from 'vitest';
import type { Cut, Round } from './round.ts';
import { readWishes } from './wishes.ts';

/**
 * With two seconds for each cut, the shot at place n runs from 2n to 2n + 2 seconds, which is how
 * the times in the notes map to places.
 */
const cut = (file: string, sectionId: string): Cut => ({
  ...{ file, sectionId, start: 1, dur: 2, speed: 1, liveAudio: false },
});
/**
 * Places 0 to 2 are preparation, 3 and 4 are party, and the film lasts 10 seconds. Changing the
 * number or order of these cuts shifts the places in nearly all rows below.
 */
const before = [
  ...['C0001.MP4', 'C0002.MP4', '3.mp4'].map((file) => cut(file, 'preparation')),
  ...['C0004.MP4', 'tovix-f0005-C0005.MP4'].map((file) => cut(file, 'party')),
];
/**
 * `files` is taken from the same five cuts, so each clip that a note can name here is also in the
 * film.
 */
const round: Round = {
  ...{ before, cuts: [...before], sources: [], fast: new Set() },
  ...{
    unwanted: new Set(),
    sentAway: [],
    kept: new Set(),
    upright: new Map(),
    files: before.map(({ file }) => file),
  },
  sections: [
    { id: 'preparation', label: 'Preparation' },
    { id: 'party', label: 'Party' },
  ],
};

// Places count from 0 while the notes count from 1: "the first two shots and shot 4" is 0, 1 and
// 3. A time picks the shot that runs then, so 0:05 is place 2, which runs from 4 to 6 seconds. A
// row with `section: undefined` demands that no section is to come in the shots' place; a row
// without `section` doesn't check it.
test.each<[string, object[]]>([
  ['The shot at 0:05 is blurry, use something else', [{ kind: 'another', places: [2] }]],
  [
    'Remove the disco ball shot at 0:07 and use another party shot',
    [{ kind: 'another', places: [3], section: 'party' }],
  ],
  ['Use another party shot', [{ kind: 'refused' }]],
  ['Put the cake at the end', [{ kind: 'refused', reason: expect.stringMatching(/order/) }]],
  [
    'Add fireworks at the end',
    [{ kind: 'refused', reason: expect.stringMatching(/not understood/) }],
  ],
  ['Please no C0001 any more', [{ kind: 'without', files: ['C0001.MP4'] }]],
  ['Replace the blurry one with party shots', [{ kind: 'refused' }]],
  ['Use other party shots', [{ kind: 'another', places: [3, 4], section: undefined }]],
  [
    'Replace the shot at 0:02 with a party shot',
    [{ kind: 'another', places: [1], section: 'party' }],
  ],
  [
    'Replace the second shot with one from the dance floor and the last shot with a preparation one',
    [
      { kind: 'another', places: [1], section: 'party' },
      { kind: 'another', places: [4], section: 'preparation' },
    ],
  ],
  [
    'Turn shot 1 right and use a party shot at 0:02',
    [
      { kind: 'turn', places: [0] },
      { kind: 'another', places: [1], section: 'party' },
    ],
  ],
  [
    'Remove shots 2 and 3 and use party shots instead',
    [{ kind: 'another', places: [1, 2], section: 'party' }],
  ],
  [
    'Exchange the party shots with preparation shots',
    [{ kind: 'another', places: [3, 4], isNamed: false, section: 'preparation' }],
  ],
  ['Replace shot 3 with the first dance', [{ kind: 'another', places: [2], section: 'party' }]],
  ['Replace shot 3 with one from the ceremony', [{ kind: 'refused' }]],
  ["Don't use party shots at 0:02", [{ kind: 'another', places: [1], section: undefined }]],
  ['Use a party shot at 12 seconds', [{ kind: 'refused', reason: 'This round ends at 0:10.' }]],
  ['Another party shot at 3 seconds', [{ kind: 'another', places: [1], section: 'party' }]],
  ['A party shot instead of shot 3', [{ kind: 'another', places: [2], section: 'party' }]],
  ['Replace shot 3 with another one', [{ kind: 'another', places: [2], section: undefined }]],
  ['Swap shot 1 with the last party shot', [{ kind: 'refused' }]],
  ['From 0:04 to 0:08 other shots', [{ kind: 'another', places: [2, 3] }]],
  ['The first two shots and shot 4 are too short', [{ kind: 'longer', places: [0, 1, 3] }]],
  ['Replace the last shot of the getting ready', [{ kind: 'another', places: [2] }]],
  ['No C0005, please', [{ kind: 'without', files: ['tovix-f0005-C0005.MP4'] }]],
  ["No party, and please don't show the getting ready", [{ kind: 'none' }, { kind: 'none' }]],
  ['No dark party shots', [{ kind: 'another', places: [3, 4] }]],
  ['Replace C0001 with C0002', [{ kind: 'refused' }]],
  ['Swap shot 1 with shot 3', [{ kind: 'refused' }]],
  ['Do not touch shot 3', [{ kind: 'keep', places: [2] }]],
  [
    'Fewer shots of the dancing but two more of the preparation',
    [
      { kind: 'less', section: 'party' },
      { kind: 'more', section: 'preparation', shots: 2 },
    ],
  ],
  [
    '1. Turn shot 1 right and shot 2 to the left\n2. The party is too long',
    [
      { kind: 'turn', places: [0], degrees: 90 },
      { kind: 'turn', places: [1], degrees: 270 },
      { kind: 'less', section: 'party' },
    ],
  ],
])('%s', (notes, wishes) => {
  // No picture goes with these notes, so a word like "it" has no shots to stand for.
  expect(readWishes(notes, { round, pictured: [], hasPictures: false })).toMatchObject(wishes);
});
