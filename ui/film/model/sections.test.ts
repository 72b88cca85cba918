/*
 * Checks the edits of a film's sections, which have to leave a list in order and without gaps, and
 * then how colours and names are settled. Spans are written as short texts and compared as texts,
 * so a failure shows the whole timeline at once.
 */
import { expect, test } from 'vitest';
import type { Section } from '../../../common/films/sections.ts';
import {
  fitSectionsToLength,
  insertSection,
  moveSection,
  normalizeSectionSpans,
  normalizeSections,
  onlyBoundariesMoved,
  removeSection,
  trimSectionsToWindow,
  withSectionColor,
} from './sections.ts';

/** "a0-10 b10-30" */
const list = (text: string): Section[] =>
  text.split(' ').map((section) => {
    // Ids may only have small letters here; a text that does not match gives an empty id and NaN
    // as its times.
    const [, id = '', start, end] = /^([a-z]+)([\d.]+)-([\d.]+)$/.exec(section) ?? [];
    return { id, start: Number(start), end: Number(end) };
  });
const text = (sections: Section[]): string =>
  sections.map(({ id, start, end }) => `${id}${start}-${end}`).join(' ');

const abc = list('a0-10 b10-30 c30-60');
const ab = list('a0-10 b10-30');
const x = { id: 'x' };

// The calls run while the table is built and share the same lists, so an edit that changed its
// input would spoil later rows. "Song trimmed less" shifts the sections by 6 to a6-11 b11-26, then
// stretches the outer ends to 0 and 30. In "too short", a may end at 8 at most, which leaves a
// second each for b and c.
test.each([
  ['moved to the end', moveSection(abc, 0, 2), 'b0-20 c20-50 a50-60'],
  ['moved to the front', moveSection(abc, 2, 0), 'c0-30 a30-40 b40-60'],
  ['moved out of the list', moveSection(abc, 0, 3), 'a0-10 b10-30 c30-60'],
  ['inserted at the front', insertSection(ab, 0, x, 4), 'x0-4 a4-10 b10-30'],
  ['inserted at the end', insertSection(ab, 2, x, 20), 'a0-10 b10-20 x20-30'],
  ['inserted between', insertSection(ab, 1, x, 6), 'a0-6 x6-10 b10-30'],
  ['first removed', removeSection(abc, 0), 'b0-30 c30-60'],
  ['last removed', removeSection(abc, 2), 'a0-10 b10-60'],
  ['song trimmed', trimSectionsToWindow(ab, 0, 12, 28), 'b0-16'],
  ['song trimmed less', trimSectionsToWindow(list('a0-5 b5-20'), 10, 4, 34), 'a0-11 b11-30'],
  ['film shorter', fitSectionsToLength(abc, 60, 20), 'a0-10 b10-20'],
  ['film longer', fitSectionsToLength(ab, 30, 45), 'a0-10 b10-45'],
  ['gap and overlap', normalizeSectionSpans(list('a2-8 b10-30 c25-40'), 40), 'a0-10 b10-25 c25-40'],
  ['too short', normalizeSectionSpans(list('a0-9.8 b9.8-9.9 c9.9-10'), 10), 'a0-8 b8-9 c9-10'],
  ['more than fit', normalizeSectionSpans(list('a0-1 b1-1 c1-1.5'), 1.5), 'a0-0.5 b0.5-1 c1-1.5'],
])('%s', (_what, sections, expected) => {
  expect(text(sections)).toBe(expected);
});

test('only a resize counts as moved boundaries', () => {
  const resized = list('a0-12 b12-30');
  expect(onlyBoundariesMoved(ab, resized)).toBe(true);
  expect(onlyBoundariesMoved(ab, ab)).toBe(false);
  // The spans moved here too, but a changed id makes it another kind of edit.
  expect(onlyBoundariesMoved(ab, [resized[0] as Section, { ...resized[1], id: 'c' }])).toBe(false);
});

test('outdoor and reception sections are known by any of their names, customised ones stay', () => {
  const colorOf = (section: object) => withSectionColor({ color: '#111111', ...section }).color;
  expect(colorOf({ id: 'custom_1', label: ' Outside ' })).toBe('#fb923c');
  expect(colorOf({ id: 'custom_1', name: 'Kabalat-Panim' })).toBe('#34d399');
  expect(colorOf({ id: 'outdoor', colorCustomized: true })).toBe('#111111');
  // Every plain object inherits a "constructor", so a lookup that did not ask for own keys would
  // find a function instead of no colour.
  expect(colorOf({ id: 'constructor' })).toBe('#111111');
});

test('a section keeps the name that the user gave it; older names are read as today’s', () => {
  const labelOf = (section: Section) => normalizeSections([section])[0]?.label;
  // Without colorCustomized a stored label gives way to the name of the known section, here the
  // party.
  expect(labelOf({ id: 'dance', label: 'dance' })).toBe('Party');
  expect(labelOf({ id: 'party', label: 'Dance floor', colorCustomized: true })).toBe('Dance floor');
});
