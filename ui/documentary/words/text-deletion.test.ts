/*
 * Checks which words survive when characters are deleted from their text. The first test passes
 * the deleted span along, as the editor does; the second leaves it out, so that it has to be found
 * by comparing the texts.
 */
import { expect, test } from 'vitest';
import { wordsAfterTextDeletion } from './text-deletion.ts';

/** What is between the brackets is deleted, where the user has marked it so. */
test.each([
  ['one two [three fo]ur', 'one two'],
  ['one[ two] three', 'one three'],
  ['one[ ]two', null],
  ['one tw[o] three', 'one three'],
  ['[one two]', null],
  ['[yes ]yes no', 'yes no'],
  ['yes [yes ]no', 'yes no'],
  ['שלום [לכולם] חברים', 'שלום חברים'],
])('%s leaves %s', (marked, left) => {
  // 'one two [three fo]ur' gives 'one two ', 'three fo' and 'ur', thus a span from 8 to 16.
  const [before = '', deleted = '', after = ''] = marked.split(/[[\]]/);
  const words = (before + deleted + after).split(' ').map((text, place) => ({ text, place }));
  const span = { start: before.length, end: before.length + deleted.length };
  const text = before + after;
  const remaining = wordsAfterTextDeletion(words, text, span);
  expect(remaining?.map((word) => word.text).join(' ') ?? null).toBe(left);
  const gone = words.filter((word) => remaining && !remaining.includes(word));
  // Both cases with "yes" leave the same text, so only the place tells that the marked one went.
  if (deleted === 'yes ') expect(gone[0]?.place).toBe(before ? 1 : 0);
});

test('only a deletion in one piece changes the words', () => {
  const words = ['a', 'big', 'red', 'dog'].map((text) => ({ text }));
  expect(wordsAfterTextDeletion(words, 'a big red dog')).toBe(words);
  expect(wordsAfterTextDeletion(words, 'a dog')).toEqual([words[0], words[3]]);
  // One is longer, one has other letters in place of those deleted, and one lacks two separate
  // pieces.
  for (const text of ['a big red dogs', 'a big cat', 'big dog'])
    expect(wordsAfterTextDeletion(words, text)).toBeNull();
});
