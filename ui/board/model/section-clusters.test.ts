/*
 * Checks how the files of a project are shared out among the sections, and which shots a section
 * keeps beside its film. Clusters depend on what the review says and on the places in the film;
 * reserves depend on the edits.
 */
import { expect, test } from 'vitest';
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { Review } from '../../../common/films/review.ts';
import { boardSource, smallReview } from '../../../tests/support/board.ts';
import { filmEntries } from './film-entries.ts';
import { sectionClusters } from './section-clusters.ts';
import { sectionReserves } from './section-reserves.ts';

const SECTIONS = ['preparation', 'outdoor', 'party'].map((id) => ({ id }));

// Each row holds changes to the review and the expected files per section. The source row wins
// over the selections, with Dance normalized to party. In the mere selection only A1 is named, yet
// A2 and B1 join it in outdoor.
test.each<[string, Partial<Review>, string[]]>([
  ['by what the review says of them', {}, ['A1 A2', 'B1', 'empty']],
  [
    'by its sources first',
    { sources: [{ path: '/card/A2.mp4', section_id: 'Dance' }] },
    ['A1', 'B1', 'A2'],
  ],
  [
    'to the only section of a mere selection',
    {
      schema: 'film_select_v1',
      selections: [{ section_rank: 1, file: 'A1.mp4', section_id: 'outdoor', start: 0, end: 2 }],
    },
    ['empty', 'A1 A2 B1', 'empty'],
  ],
  ['in turn when nobody says anything', { selections: [] }, ['A1', 'A2', 'B1']],
])('files go to their sections %s', (_case, changes, expected) => {
  // Changes replace whole fields, so an empty list of selections leaves no hint at all.
  const source = boardSource({}, { ...smallReview(), ...changes });
  const clusters = sectionClusters(SECTIONS, source, filmEntries(source)).map(
    ({ files, emptyByAssignment }) =>
      emptyByAssignment ? 'empty' : files.map(({ name }) => name.replace('.mp4', '')).join(' '),
  );
  expect(clusters).toEqual(expected);
});

test('a section that was added to the film is shown before it has a shot', () => {
  // The place names a section but no shot, and that is enough to lift the empty state.
  const places = [{ sectionId: 'party' }];
  const [, , party] = sectionClusters(SECTIONS, boardSource(), places);
  expect(party?.emptyByAssignment).toBe(false);
});

test('a section keeps beside it what left its film, but not what lies in Storage', () => {
  const reserves = (edits: BoardEdits) => {
    const source = boardSource(edits);
    return sectionReserves(source, filmEntries(source), 'preparation', [2]).map(
      ({ row }) => row.key,
    );
  };
  expect(reserves({})).toEqual([]);
  // A1@2 left through a substitution and A2@1 by removal, so both stay beside preparation; B1@3
  // belongs to another section.
  expect(reserves({ substitutions: { 1: 101 }, removed: ['A2@1', 'B1@3'] })).toEqual([
    'A2@1',
    'A1@2',
  ]);
  // A1@6 was a reserve and not in the proposed film. The moment at 4.5 s counts because moved ties
  // it to preparation.
  expect(
    reserves({
      removed: ['A1@6', 'A2.mp4@4.5', 'gone.mp4@1'],
      moved: { 'A2.mp4@4.5': 'preparation' },
    }),
  ).toEqual(['A2.mp4@4.5']);
  // A stored shelf takes the place of the derived list, so the removed A2@1 does not appear.
  const row = { key: 'kept', section_rank: 50, file: 'A1.mp4' };
  expect(
    reserves({ removed: ['A2@1'], reserveShelves: { preparation: [{ row, forPrimary: 1 }] } }),
  ).toEqual(['kept']);
});
