/*
 * Checks how the review and the user's edits become the cuts of the film, and how those cuts
 * compare with the slots of each section. The cases run from the plain proposal through single
 * edits to shots without a slot and sections with a wrong number of shots. Shots are told apart by
 * name, and the order of the names is part of what is checked.
 */
import { expect, test } from 'vitest';
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import { boardSource, smallReview } from '../../../tests/support/board.ts';
import { filmEntries, filmSlots } from './film-entries.ts';
import { extraShots, missingShots } from './shot-counts.ts';

test('each cut takes the middle of its moment, in the slot of its section', () => {
  const cuts = filmEntries(boardSource()).map(
    ({ name, sectionId, slotIndex, duration, renderStart }) =>
      [name, sectionId, slotIndex, duration, renderStart] as const,
  );
  // A cut shorter than the two-second moment is centred in it: A1@2 starts at 2 and lasts 1, so it
  // begins at 2 + (2 - 1) / 2 = 2.5. B1@3 fills its moment and begins at 3.
  expect(cuts).toEqual([
    ['A1@2', 'preparation', 0, 1, 2.5],
    ['A2@1', 'preparation', 1, 1, 1.5],
    ['B1@3', 'outdoor', 0, 2, 3],
  ]);
});

// Names that are unknown or already in the film are skipped when added. Names missing from the
// order go behind the listed ones and keep their sequence. Sorting by section comes last, so an
// order can move shots only within their section.
test.each<[string, BoardEdits, string]>([
  ['another shot stands in for a proposed one', { substitutions: { 1: 101 } }, 'A1@6 A2@1 B1@3'],
  ['a substitute that is gone changes nothing', { substitutions: { 1: 77 } }, 'A1@2 A2@1 B1@3'],
  ['two shots change places', { substitutions: { 1: 2, 2: 1 } }, 'A2@1 A1@2 B1@3'],
  ['a shot stands in only once', { substitutions: { 1: 2 } }, 'A2@1 B1@3'],
  ['one is brought in', { added: ['A1@6', 'A1@2', 'gone'] }, 'A1@2 A2@1 A1@6 B1@3'],
  ['what was taken out stays out', { added: ['A1@6'], removed: ['A1@6', 'B1@3'] }, 'A1@2 A2@1'],
  ['an order that lacks some', { order: ['A2@1'] }, 'A2@1 A1@2 B1@3'],
  ['sections keep their order', { order: ['B1@3', 'A2@1', 'A1@2'] }, 'A2@1 A1@2 B1@3'],
  ['a section without slots comes last', { moved: { 'A1@2': 'party' } }, 'A2@1 B1@3 A1@2'],
])('%s', (_case, edits, film) => {
  const names = filmEntries(boardSource(edits)).map(({ name }) => name);
  expect(names.join(' ')).toBe(film);
});

test('without a slot a shot has its own length, and two seconds if it has none', () => {
  const review = smallReview();
  review.song_contract = {
    slots: [{ start: 0, end: 0.01, section: 'outdoor' }],
    content_sections: [],
  };
  review.tovix_edit = {};
  review.selections = [
    { section_rank: 1, key: 'none', section_id: 'party', start: 4, end: 4 },
    { section_rank: 2, key: 'short', section_id: 'party', start: 4, end: 4.1 },
    { section_rank: 4, key: 'open', section_id: 'party', start: 4 },
    { section_rank: 3, key: 'slot', section_id: 'outdoor', start: 4, end: 9, broll: true },
  ];
  const lengths = filmEntries(boardSource({}, review)).map((cut) => [
    cut.duration,
    cut.renderStart,
  ]);
  // The outdoor shot comes first because only its section has a slot; that slot of 0.01 is raised
  // to 0.04, and as b-roll it is not centred. Equal start and end, or no end, give 2 seconds. The
  // length of 0.1 is raised to 0.2 and centred: 4 + (2 - 0.2) / 2 = 4.9.
  expect(lengths).toEqual([
    [0.04, 4],
    [2, 4],
    [0.2, 4.9],
    [2, 4],
  ]);
});

test('sections with too few or too many shots are told; a marked shot keeps its place', () => {
  const count = (edits: BoardEdits) => {
    const source = boardSource(edits);
    const [entries, slots] = [filmEntries(source), filmSlots(source.review, edits)];
    return [missingShots(entries, slots), extraShots(entries, slots)];
  };
  const none = { total: 0, sections: [] };
  expect(count({ excluded: ['A1@2'] })).toEqual([none, none]);
  // The added shot fills the slot that the moved one left, while party has no slots, so its one
  // shot is extra.
  expect(count({ moved: { 'A1@2': 'party' }, added: ['A1@6'] })).toEqual([
    none,
    { total: 1, sections: [{ sectionId: 'party', count: 1 }] },
  ]);
  expect(count({ removed: ['A1@2', 'B1@3'] })).toEqual([
    {
      total: 2,
      sections: [
        { sectionId: 'preparation', count: 1 },
        { sectionId: 'outdoor', count: 1 },
      ],
    },
    none,
  ]);
});
