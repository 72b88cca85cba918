/*
 * Renders rounds from a small review without making a film and follows their edits as the user
 * moves between them. It covers edits rebuilt from picks alone, switching and restoring, and the
 * merge of changes made while a new round was being built. Film names are compared in most places,
 * since different edits can give the same film.
 */
import { expect, test } from 'vitest';
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { normalizeColor } from '../../../common/picture/color-grade.ts';
import { boardSource, smallReview } from '../../../tests/support/board.ts';
import { filmEntries } from './film-entries.ts';
import { planRound } from './round-plan.ts';
import {
  activateRoundWorkspace,
  mergeRoundWorkspaces,
  restoreRoundWorkspace,
  roundWorkspaceFromDraft,
  switchRoundWorkspace,
} from './round-workspaces.ts';

const review = smallReview();
const namesOf = (edits: BoardEdits) => filmEntries(boardSource(edits)).map(({ name }) => name);

/**
 * The workspace is what planRound returned, so a round carries its slots and counts as having
 * cuts.
 */
const roundOf = (moviePath: string, edits: BoardEdits): DraftRound => {
  const plan = planRound(boardSource(edits), []);
  return {
    round: 1,
    createdAt: '',
    moviePath,
    total: 5,
    picks: plan.picks,
    boardWorkspace: plan.edits,
  };
};

test('the edits of a round are found again from its cuts alone', () => {
  // Settings are kept under file and start, not under rank, so they survive the exchange of shots.
  const key = '["B1.mp4","3.000"]';
  const set = { shotRotations: { [key]: 90 }, shotColors: { [key]: normalizeColor({ tint: 9 }) } };
  // Rank 1 shows the shot of rank 2, and rank 2 shows the reserve. Each proposal still has a pick
  // that names it, so nothing may end up in added or removed.
  const edits = { substitutions: { 1: 2, 2: 101 }, ...set };
  const { boardWorkspace: _lost, ...round } = roundOf('/1.mp4', edits);
  const found = roundWorkspaceFromDraft(round, review);
  expect(namesOf(found)).toEqual(['A2@1', 'A1@6', 'B1@3']);
  expect(found).toMatchObject({ ...set, added: [], removed: [] });
  // Rebuilt slots come from the pick lengths laid end to end, so slotStart need only be present,
  // not equal.
  expect(planRound(boardSource(found), []).picks).toEqual(
    round.picks.map((pick) => expect.objectContaining({ ...pick, slotStart: expect.anything() })),
  );
});

test('a cut whose shot is gone is one of its own', () => {
  const round = roundOf('/1.mp4', {});
  // Has neither key nor rank, so a row is made from the pick: named old.mp4@7, ending at 7 + 3 =
  // 10, its section id normalized to ceremony.
  const strange = { file: '/x/old.mp4', start: 7, dur: 1, sourceDur: 3, sectionId: 'hupa' };
  const found = roundWorkspaceFromDraft({ ...round, picks: [strange] }, review);
  expect(filmEntries(boardSource(found))[0]).toMatchObject({
    name: 'old.mp4@7',
    sectionId: 'ceremony',
    renderStart: 7,
    rawRow: { end: 10, broll: true },
  });
});

test('one goes from round to round and finds what was changed in each', () => {
  const rounds = [roundOf('/1.mp4', {}), roundOf('/2.mp4', { substitutions: { 1: 101 } })];
  const [first, second] = rounds as [DraftRound, DraftRound];
  // Takes B1@3 out of the second round after it was rendered.
  const changed = { ...second.boardWorkspace, activeRoundPath: '/2.mp4', removed: ['B1@3'] };
  const toFirst = switchRoundWorkspace(changed, first, rounds, review);
  expect(namesOf(toFirst)).toEqual(['A1@2', 'A2@1', 'B1@3']);
  const back = switchRoundWorkspace(toFirst, second, rounds, review);
  // The change was put aside when leaving the second round, so B1@3 is still out on return.
  expect(namesOf(back)).toEqual(['A1@6', 'A2@1']);
  // Restoring drops that change and goes back to the edits as rendered.
  expect(namesOf(restoreRoundWorkspace(back, second, review))).toEqual(['A1@6', 'A2@1', 'B1@3']);
  // A round with media only has no edits to go to, so the very same object comes back.
  expect(switchRoundWorkspace(back, { ...first, mediaOnly: true }, rounds, review)).toBe(back);
});

test('after a new round the one before it has its own edits again; later changes stay', () => {
  const first = roundOf('/1.mp4', {});
  // The first round was changed before the second was built: the change belongs to the second, and
  // the first gets B1@3 back.
  const started = { ...first.boardWorkspace, activeRoundPath: '/1.mp4', removed: ['B1@3'] };
  const activated = activateRoundWorkspace(started, {
    path: '/2.mp4',
    workspace: started,
    rounds: [first],
    review,
  });
  expect(activated.activeRoundPath).toBe('/2.mp4');
  expect(namesOf(activated.roundWorkspaces?.['/1.mp4'] ?? {})).toContain('B1@3');
  expect(namesOf(activated.roundWorkspaces?.['/2.mp4'] ?? {})).not.toContain('B1@3');
  // Stored edits must not contain the store, or it would nest deeper with every round.
  expect(activated.roundWorkspaces?.['/2.mp4']).not.toHaveProperty('roundWorkspaces');

  // The clone shows that equal content is enough to count as unchanged.
  expect(mergeRoundWorkspaces(structuredClone(started), started, activated)).toBe(activated);
  const later = { ...started, removed: [] };
  const merged = mergeRoundWorkspaces(later, started, activated);
  expect(merged).toMatchObject({ removed: [], activeRoundPath: '/2.mp4' });
  expect(Object.keys(merged.roundWorkspaces ?? {})).toEqual(['/1.mp4', '/2.mp4']);
  // If the board already shows another film, the new one does not take over.
  const elsewhere = { ...later, activeRoundPath: '/0.mp4' };
  expect(mergeRoundWorkspaces(elsewhere, started, activated).activeRoundPath).toBe('/0.mp4');
  // Else the board would take what was changed for the edits of no round, and show the round's own.
  const ofNoRound = mergeRoundWorkspaces({ removed: ['B1@3'] }, {}, activated);
  const { roundSlots } = activated;
  expect(ofNoRound).toMatchObject({ removed: ['B1@3'], activeRoundPath: '/2.mp4', roundSlots });
});
