/*
 * Checks the pure parts of the transcript: how words become paragraphs, how a text's characters
 * lead back to its words, which files get a row, and where cards lie. Speech is written as short
 * strings that `say` turns into timed words, so each case shows its pauses and speakers in place.
 * The card cases give their results in pixels, worked out from the limits and gaps of the card
 * places.
 */
import { expect, test } from 'vitest';
import type { TranscriptWord } from '../../../../../common/films/documentary.ts';
import {
  boardSize,
  type CardRect,
  cardRect,
  clampCardRect,
  contentSize,
  heightForText,
  pulledCard,
} from './card-places.ts';
import { transcriptParagraphs } from './paragraphs.ts';
import {
  heardSpans,
  rangeOfSpans,
  spansWithin,
  spokenSpan,
  textDirection,
  textWithSpans,
  transcriptRows,
} from './rows.ts';

/** Half a second each, without a pause: `3.5` among them is one, `A:` another speaker. */
const say = (said: string): TranscriptWord[] => {
  const words: TranscriptWord[] = [];
  // Runs on as a clock: in `we met 1.5 there` the words start at 0, 0.5 and 2.5, as the pause is
  // added to the end of `met`.
  let start = 0;
  let speaker: string | undefined;
  for (const text of said.split(' ')) {
    // A number is never a word here, and a lone `:` takes the speaker away again.
    if (/^[\d.]+$/.test(text)) start += Number(text);
    else if (/^\w*:$/.test(text)) speaker = text.slice(0, -1) || undefined;
    else {
      words.push({ text, start, end: start + 0.5, speaker });
      start += 0.5;
    }
  }
  return words;
};

/**
 * `count` includes the last word: `many(44, 'end.')` is 43 times `word` and then `end.`.
 */
const many = (count: number, last = 'word') => [...Array(count - 1).fill('word'), last].join(' ');

test.each([
  ['we met 1.5 there', 'we met there'],
  ['we met 1.6 there', 'we met|there'],
  ['A: we met 3.5 there', 'we met there'],
  ['A: we met 4.1 there', 'we met|there'],
  ['A: we unknown: met : there', 'we|met there'],
  ['unknown: we met 2 there', 'we met|there'],
  ['who? me', 'who?|me'],
  ['איך?״ ככה', 'איך?״|ככה'],
  ['A: who? me', 'who? me'],
  ['we met in school. did you know?', 'we met in school.|did you know?'],
  ['so did you know?', 'so did you know?'],
  ['A: we met in school. did you know?', 'we met in school. did you know?'],
])('"%s" is read as "%s"', (said, paragraphs) => {
  const texts = transcriptParagraphs(say(said)).map((words) => words.map(({ word }) => word.text));
  expect(texts.map((words) => words.join(' ')).join('|')).toBe(paragraphs);
});

// A sentence that ends at word 44 runs on, one that ends at word 45 is parted there. Without any
// sentence end the cut comes after 85 words, so 175 give 85, 85 and 5.
test.each([
  [`${many(44, 'end.')} ${many(5)}`, [49]],
  [`${many(45, 'end.')} ${many(5)}`, [45, 5]],
  [many(175), [85, 85, 5]],
])('long speech is parted at the end of a sentence, or where it is too long', (said, lengths) => {
  expect(transcriptParagraphs(say(said)).map(({ length }) => length)).toEqual(lengths);
});

test('a selection covers the words that it touches, over lines that are none', () => {
  const { text, spans } = textWithSpans(say('who was it? it was me'));
  expect(text).toBe('who was it?\nit was me');
  const touched = (start: number, end: number) => {
    const range = rangeOfSpans(spansWithin(spans, { start, end }));
    return range && text.slice(range.start, range.end);
  };
  // Characters 5 to 13 begin inside `was` and end inside the second `it`, and both come whole. The
  // space at 3 touches no word, and an empty selection gives null even inside one.
  expect(touched(5, 13)).toBe('was it?\nit');
  expect(touched(3, 4)).toBeNull();
  expect(touched(5, 5)).toBeNull();
  // `who` ends at 0.5 just as `was` starts, and the later word wins. Six words end at 3, where
  // nothing is spoken.
  expect(spokenSpan(spans, 0.5)?.word.text).toBe('was');
  expect(spokenSpan(spans, 3)).toBeUndefined();
  // Of the first `was` 0.4 of its 0.5 seconds are covered, which is enough; of the second one 0.1,
  // which is not.
  const heard = heardSpans(spans, [
    { start: 0, end: 0.9 },
    { start: 2, end: 2.1 },
  ]);
  expect(heard.map(({ word }) => word.text)).toEqual(['who', 'was']);
});

test('files without words or footage have no card, the others come as they were put', () => {
  const words = say('well');
  const files = ['a', 'b', 'c', 'd'].map((path) => ({ path, words: path === 'b' ? [] : words }));
  const footage = ['d', 'c', 'a'].map((path) => ({ path }));
  // Without an order the rows follow `files`, not the footage. An ordered path that has no file is
  // passed over, and files that the order leaves out come after it.
  const paths = (order: string[]) => transcriptRows(files, footage, order).map(({ path }) => path);
  expect(paths([])).toEqual(['a', 'c', 'd']);
  expect(paths(['gone', 'd'])).toEqual(['d', 'a', 'c']);
});

test.each([
  ['שלום Dan', 'rtl'],
  ['مرحبا', 'rtl'],
  ['Shalom שלום', 'ltr'],
  ['12:30', 'ltr'],
])('%s is written %s', (text, direction) => expect(textDirection(text)).toBe(direction));

// The widths 540 and 860 are the last with one and two columns. At 1000, two gaps of 14 leave 972,
// or 324 a column, so the third card starts at 2 × 338 = 676.
test.each([
  [540, { columns: 1, columnWidth: 540, height: 814 }, { x: 0, y: 500 }],
  [860, { columns: 2, columnWidth: 423, height: 814 }, { x: 0, y: 250 }],
  [1000, { columns: 3, columnWidth: 324, height: 814 }, { x: 676, y: 0 }],
])('on a board of %i pixels three cards lie in their grid', (width, board, third) => {
  const size = boardSize(width, 3);
  expect(size).toEqual({ width, ...board });
  const { columnWidth } = board;
  expect(cardRect(undefined, 2, size)).toEqual({ ...third, width: columnWidth, height: 236 });
  // Removed before it was ever moved.
  expect(cardRect({ x: Number.NaN, y: 0, hidden: true }, 2, size)).toMatchObject(third);
});

test('a card is as high as its text, but never so high that its buttons are out of sight', () => {
  const size = boardSize(320, 1);
  // A line holds (320 - 36) / 6.5, about 43.7 letters. 100 letters take three lines: 96 + 3 × 21 =
  // 159. One line would give 117 and is raised to 144; 900 letters are held at 236.
  const height = (letters: number) => heightForText('a'.repeat(letters), size);
  expect([height(10), height(100), height(900)]).toEqual([144, 159, 236]);
});

test('of a card that was moved away enough stays to take hold of', () => {
  const size = boardSize(1000, 3);
  const put = (x: number, y: number) => clampCardRect({ x, y, width: 300 }, size);
  // 120 pixels of the width stay on the board: 120 - 300 = -180 at the left, 1000 - 120 = 880 at
  // the right. Downwards 64 stay, so y ends at 814 - 64 = 750.
  expect(put(-1000, -5)).toMatchObject({ x: -180, y: 0 });
  expect(put(2000, 2000)).toMatchObject({ x: 880, y: 750 });
  // The content reaches past the board to 880 + 300, and down to 750 + 236 and a gap of 14.
  expect(contentSize([{ rect: put(2000, 2000) }], size)).toEqual({ width: 1180, height: 1000 });
});

const card: CardRect = { x: 100, y: 50, width: 300, height: 400 };

// Pulled at `w` by 200, the width stops at 220 and x at 180, so the right side stays at 400. At
// `ne`, the height would be 490 but ends at 450, where y is 0.
test.each([
  ['e', { x: 50, y: 9 }, { width: 350 }],
  ['e', { x: 900, y: 0 }, { width: 800 }],
  ['w', { x: 200, y: 0 }, { x: 180, width: 220 }],
  ['w', { x: -200, y: 0 }, { x: 0, width: 400 }],
  ['s', { x: 0, y: -200 }, { height: 200 }],
  ['ne', { x: -10, y: -90 }, { y: 0, width: 290, height: 450 }],
] as const)('a card pulled at its %s side by %j', (edge, travel, changed) => {
  expect(pulledCard(card, travel, edge)).toEqual({ ...card, ...changed });
});
