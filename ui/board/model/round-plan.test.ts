/*
 * Plans rounds from a small review whose film reads A1@2, A2@1, B1@3, and checks which shot takes
 * the place of a marked one. Most cases go through namesAfter, which plans once, reads the film
 * back from the planned edits and compares the two. The timing and file cases call
 * buildGenerateClipList directly, because they concern the picks and not the exchange. Ranks 1 and
 * 2 belong to the preparation section, with rank 101 (A1@6) as their reserve.
 */
import { expect, test } from 'vitest';
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardRow } from '../../../common/films/review.ts';
import { boardSource, smallReview } from '../../../tests/support/board.ts';
import { filesByCloudName } from './board-source.ts';
import { filmEntries } from './film-entries.ts';
import { buildGenerateClipList } from './round-picks.ts';
import { planRound } from './round-plan.ts';

/**
 * Gives the names of the film after planning. It passes no sections, so an error message can only
 * name a section by its id.
 */
const namesAfter = (edits: BoardEdits, review = smallReview()): string[] => {
  const plan = planRound(boardSource(edits, review), []);
  const shown = filmEntries(boardSource(plan.edits, review)).map(({ name }) => name);
  // The board shows afterwards what was rendered.
  expect(plan.picks.map(({ boardKey }) => boardKey)).toEqual(shown);
  // Marks are used up by planning; left in place, they would ask for another exchange in the next
  // round.
  expect(plan.edits.excluded).toEqual([]);
  return shown;
};

test('cuts end on whole frames, and the rounding never adds up', () => {
  const review = smallReview();
  const slot = { section: 'preparation', kind: 'half' as const };
  if (review.song_contract)
    review.song_contract.slots = [0, 0.5, 1].map((start) => ({ ...slot, start, end: start + 0.5 }));
  // The slots were all put into preparation, so the rows have to follow them there.
  for (const row of review.selections ?? []) row.section_id = 'preparation';
  const source = boardSource({}, review);
  const picks = buildGenerateClipList(source, filmEntries(source));
  expect(picks.map(({ dur }) => dur)).toEqual([0.52, 0.48, 0.52]);
  expect(picks.map(({ timelineStart }) => timelineStart)).toEqual([0, 0.52, 1]);
});

test('a shot whose file is not in the project stops the film', () => {
  const source = boardSource({
    added: ['gone'],
    addedRows: { gone: { key: 'gone', file: 'C.mp4' } },
  });
  // With requirePaths the list fails on a file that has no path; without it the pick stays and
  // carries the bare file name.
  const build = (requirePaths: boolean) =>
    buildGenerateClipList(source, filmEntries(source), { requirePaths });
  expect(() => build(true)).toThrow('Source file is unavailable for Generate: C.mp4');
  expect(build(false).at(-1)?.file).toBe('C.mp4');
});

test('marked shots get others, those that the user brought in or moved as well', () => {
  expect(namesAfter({ excluded: ['A1@2'] })).toEqual(['A1@6', 'A2@1', 'B1@3']);
  // The reserve was taken out of the film once.
  expect(namesAfter({ excluded: ['A1@2'], removed: ['A1@6'] })).toEqual(['A1@6', 'A2@1', 'B1@3']);
  // Without a start and with a rank of its own, this shot replaces no proposal. It is exchanged
  // through the added list and not through substitutions.
  const own: BoardRow = { key: 'own', file: 'A2.mp4', section_rank: -5, section_id: 'preparation' };
  const brought = { added: ['own'], addedRows: { own }, removed: ['A2@1'], excluded: ['own'] };
  expect(namesAfter(brought)).toEqual(['A1@2', 'A1@6', 'B1@3']);
  // The mark is answered in the section the shot was moved to. B1@3 counts as the third shot of
  // preparation, so A1@6 comes from there and takes the third place.
  expect(namesAfter({ excluded: ['B1@3'], moved: { 'B1@3': 'preparation' } })).toEqual([
    'A1@2',
    'A2@1',
    'A1@6',
  ]);
});

// Rank 101 starts at 6 s, but its file is cut down to 0.5 s here, so the choice falls on rank 102
// from the other file.
test('a marked shot gets none that would stand still before its cut is over', () => {
  const review = smallReview();
  review.selections?.push({
    ...review.selections[3],
    section_rank: 102,
    key: 'A2@6',
    file: 'A2.mp4',
  });
  if (review.tovix_edit) review.tovix_edit.replacements = { 1: [101, 102] };
  const source = boardSource({ excluded: ['A1@2'] }, review);
  const [short, ...others] = source.files.values();
  if (!short) throw new Error('No files');
  const files = filesByCloudName([{ ...short, duration: 0.5 }, ...others]);
  expect(planRound({ ...source, files }, []).picks[0]?.boardKey).toBe('A2@6');
});

// The added row makes a second reserve, A1@8 with rank 102, so that two marks can both be served.
test('two marked shots never get the same, even if the nearest must give way', () => {
  const review = smallReview();
  review.selections?.push({ ...review.selections[3], section_rank: 102, key: 'A1@8', score: 1 });
  const both = { excluded: ['A1@2', 'A2@1'] };
  // Writes into the shared review, so each call replaces the alternatives of the call before.
  const after = (replacements: Record<string, number[]>) => {
    if (review.tovix_edit) review.tovix_edit.replacements = replacements;
    return namesAfter(both, review).slice(0, 2);
  };
  // The first would have the nearest, but the second has no other.
  expect(after({ 1: [101, 102], 2: [101] })).toEqual(['A1@8', 'A1@6']);
  // Order in the list does not settle it alone: rank 1 gets 101 although 102 stands first, and
  // rank 2 gets 102 although its list is empty.
  expect(after({ 1: [102, 101], 2: [] })).toEqual(['A1@6', 'A1@8']);
  // Both lists name only 101, so one mark is left over and the whole plan fails, even though 102
  // is in the review.
  expect(() => after({ 1: [101], 2: [101] })).toThrow(
    expect.objectContaining({
      message:
        'Not enough matching shots in preparation. Shorten the section, or keep this edit and finish in post.',
      code: 'INSUFFICIENT_REPLACEMENTS',
      sectionId: 'preparation',
    }),
  );
  // A shot rejected in an earlier round may not come back, and it was the only reserve.
  expect(() => namesAfter({ excluded: ['A1@2'], rejected: ['A1@6'] })).toThrow('Not enough');
  // The same moment came into the film by hand.
  const own: BoardRow = { ...smallReview().selections?.[3], key: 'own', section_rank: -5 };
  // The added shot has its own key and rank but the file and start of A1@6, so the reserve would
  // show the same moment twice.
  const twice = { added: ['own'], addedRows: { own }, removed: ['A2@1'], excluded: ['A1@2'] };
  expect(() => namesAfter(twice)).toThrow('Not enough');
});
