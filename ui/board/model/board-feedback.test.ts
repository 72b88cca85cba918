/*
 * Checks the report that is made from a proposal, the edits on its board and, if there is one, the
 * built film. The first test edits the board in several ways with nothing built; the second leaves
 * it unedited and looks at what the film used. Both share a review to which two rejected shots are
 * added.
 */
import { expect, test } from 'vitest';
import { smallReview } from '../../../tests/support/board.ts';
import { buildBoardFeedback } from './board-feedback.ts';

/**
 * The section has an id and a label of its own, which the report has to give as 'ceremony' and
 * 'Ceremony'.
 */
const film = {
  review: {
    ...smallReview(),
    rejected: [
      { file: 'C1.mp4', section_id: 'dance', start: 7, end: 9 },
      { file: 'A1.mp4', section_id: 'dance', start: 20, end: 22 },
    ],
  },
  projectId: 'proj_1',
  sections: [{ id: 'zaze', label: 'Chuppa', start: 0, end: 2 }],
  revision: 4,
};

test('the service hears what its proposal became', () => {
  const feedback = buildBoardFeedback({
    ...film,
    boardEdits: {
      substitutions: { 1: 101 },
      removed: ['A2@1'],
      added: ['C1.mp4@7.000', 'A1.mp4@9'],
      excluded: ['B1@3'],
      order: ['C1.mp4@7.000', 'A1@6'],
      moved: { 'A1@6': 'outdoor' },
    },
    built: null,
  });
  // The swap brings in 'A1@6', and the excluded 'B1@3' drops out. 'A1.mp4@9' is not named in the
  // edited order, so it comes last.
  expect(feedback).toMatchObject({
    baseOrder: ['A1@2', 'A2@1', 'B1@3'],
    finalOrder: ['C1.mp4@7.000', 'A1@6', 'A1.mp4@9'],
    accepted: false,
    clientRevision: 4,
    clientAcceptedAt: 0,
    sections: [{ id: 'ceremony', label: 'Ceremony' }],
  });
  const places = feedback.candidates.map(
    ({ key, sectionId, baseIndex, boardIndex, finalIndex, onBoard, origin, start }) => [
      ...[key, sectionId, baseIndex, boardIndex, finalIndex, onBoard, origin, start],
    ],
  );
  // An index of -1 says that the shot is not in that order: 'B1@3' is still on the board but not
  // in the final order, and 'A1@6' was not in the base order.
  expect(places).toEqual([
    ['A1@2', 'preparation', 0, 0, -1, true, 'proposal', 2],
    ['A2@1', 'preparation', 1, 1, -1, false, 'proposal', 1],
    ['B1@3', 'outdoor', 2, 2, -1, true, 'proposal', 3],
    ['A1@6', 'outdoor', -1, 1, 1, true, 'proposal', 6],
    ['C1.mp4@7.000', 'party', -1, 0, 0, true, 'added', 7],
    // A proposed shot of its clip tells more than a rejected one.
    ['A1.mp4@9', 'preparation', -1, 3, 2, true, 'added', 2],
  ]);
});

test('a built film tells which shots it used where', () => {
  // All three picks are this cut and differ only in what else they carry.
  const cut = { file: '/day/A1.mp4', start: 2, dur: 1 };
  const { accepted, usedInDraft, usedAssignments, clientAcceptedAt } = buildBoardFeedback({
    ...film,
    boardEdits: {},
    built: {
      at: 1234,
      picks: [
        {
          ...cut,
          boardKey: 'A1@2',
          sectionId: 'preparation',
          slotIndex: 1,
          slotEnd: 1,
          slotKind: 'half',
        },
        { ...cut, name: 'A1.mp4' },
        cut,
      ],
    },
  });
  // The time of the build becomes the time of acceptance, which is 0 while nothing is built.
  expect([accepted, clientAcceptedAt]).toEqual([true, 1234]);
  // A pick without a board key goes by its name, and one with neither is left out.
  expect(usedInDraft).toEqual(['A1@2', 'A1.mp4']);
  expect(usedAssignments).toEqual([
    {
      key: 'A1@2',
      sectionId: 'preparation',
      slotIndex: 1,
      slotStart: 0,
      slotEnd: 1,
      slotKind: 'half',
    },
    { key: 'A1.mp4', sectionId: '', slotIndex: 0, slotStart: 0, slotEnd: 0, slotKind: '' },
  ]);
});
