/*
 * Checks that a board's line in capitals gets its chapter's name and normal case with product
 * names kept, and that an empty line stays empty.
 */
import { expect, test } from 'vitest';
import { inMovieWords } from './board-words.ts';

test.each([
  ['', ''],
  ['EXPORTING THE FILM…', 'Intro: exporting the film…'],
  ['OPENING IN DAVINCI RESOLVE…', 'Intro: opening in DaVinci Resolve…'],
  [
    'FINAL CUT NOT FOUND — FILE READY IN FINDER',
    'Intro: Final Cut not found — file ready in Finder',
  ],
])('"%s" of a chapter\'s board is "%s" in its movie', (line, text) => {
  expect(inMovieWords(line, 'Intro')).toBe(text);
});
