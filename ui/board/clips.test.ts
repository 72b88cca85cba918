/*
 * Checks how clips pass between the film and Storage, on boards opened from one stocked film. The
 * tests act through the board's own calls or write straight into the film's store. They then read
 * the outcome in two places: the shots as the board shows them, and the Storage batch in the
 * film's edits. Those edits are replaced rather than changed in place, so whatever the board
 * corrects by itself shows up in the next read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BoardEdits } from '../../common/films/board-edits.ts';
import { openBoard, openRenders, settle } from '../../tests/support/open-board.ts';
import { slotsOf, stockedBoard } from '../../tests/support/stocked-board.ts';
import { beginRoundResize } from './model/round-sections.ts';
import { storageClipId } from './model/storage/clip.ts';

beforeEach(() => {
  openRenders();
});
afterEach(() => {
  vi.unstubAllGlobals();
});

/**
 * Shared by all the tests, so none may change it: each hands over a new array, and lengths are set
 * on copies of the files.
 */
const { review, files } = stockedBoard().board;

test('Storage fills itself; RESET brings the film back, and what was in it to Storage', async () => {
  const { board, film } = openBoard({ review, files: [...files.values()], generateState: 'done' });
  const storage = () => film.getState().boardEdits.brollSession?.batch.map(storageClipId) ?? [];
  const shots = () => board.shown.getState().entries.map(({ name }) => name);
  // Read before anything is awaited, so Storage has to be full as soon as the board is open.
  const [full, proposed] = [storage(), shots()];
  expect(full).toHaveLength(12);
  await settle();

  expect(board.clips.replace('party.mp4@4')).toBe(true);
  expect(storage()).toContain('/day/party.mp4@4.000');
  // An unknown shot leaves the edits the same object, which is what the answer false is drawn
  // from.
  expect(board.clips.replace('nothing')).toBe(false);
  const changed = shots();
  await settle();
  board.rounds.reset();
  expect([storage(), shots()]).toEqual([full, proposed]);
  await settle();

  // What the board put right by itself is no step of its own.
  board.undo();
  expect(shots()).toEqual(changed);
  // The second step back takes off the replacement; the call with the unknown name left no step
  // between.
  board.undo();
  expect([storage(), shots()]).toEqual([full, proposed]);
});

test('clips from Storage take the place of the marked shot, one after the other', () => {
  const { board, film } = openBoard({ review, files: [...files.values()], generateState: 'done' });
  const before = film.getState().boardEdits.brollSession?.batch.map(storageClipId) ?? [];
  const clip = (start: number) => `/day/party.mp4@${start}.000`;
  expect(board.clips.insert(clip(2))).toBe('unmarked');
  board.arrange((view) => ({ ...view, replaceTarget: 'party.mp4@4' }));
  // A transfer that changes nothing answers 'failed' and leaves the mark where it was, so the next
  // insert still finds its shot.
  expect(board.clips.insert(clip(3))).toBe('failed');
  // The order matters: 2 takes the place of 4, the mark passes to 2, and then 6 takes the place of
  // 2.
  expect([board.clips.insert(clip(2)), board.clips.insert(clip(6))]).toEqual([
    'replaced',
    'replaced',
  ]);
  expect(board.shown.getState().entries[9]?.rawRow.start).toBe(6);
  const stored = film.getState().boardEdits.brollSession?.batch.map(storageClipId);
  // Each shot lies where its replacement came from.
  expect(stored).toEqual(
    before.map((id) => ({ [clip(2)]: clip(4), [clip(6)]: clip(2) })[id] ?? id),
  );
});

const resized = (edits: BoardEdits, counts: number[]): BoardEdits =>
  beginRoundResize(edits, {
    ...{ slots: slotsOf(counts), rounds: [], fallback: slotsOf([4, 4, 4]) },
  });

test.each([
  ['once it is measured', 20],
  ['before it is measured', undefined],
])('a film follows the lengths of its sections by itself, its footage %s', (_, duration) => {
  const footage = [...files.values()].map((file) => ({ ...file, duration }));
  const { board, film } = openBoard({ review, files: footage, generateState: 'done' });
  // Writes to the store without the board's edit, so fitting the shots is left to what the board
  // does when the film changes.
  const resize = (counts: number[]) =>
    film.setState(({ boardEdits }) => ({ boardEdits: resized(boardEdits, counts) }));
  const starts = () => board.shown.getState().entries.map(({ renderStart }) => renderStart);
  const before = starts();
  resize([4, 2, 4]);
  // 4 + 2 + 4 shots; the reset below keeps these lengths and does not go back to twelve.
  expect(starts()).toHaveLength(10);
  board.rounds.reset();
  expect(starts()).toHaveLength(10);
  // A new array of files is enough to set off the corrections, as files are compared by identity.
  film.setState({ files: [...files.values()] });
  resize([4, 4, 4]);
  expect(starts()).toEqual(before);
});

test('a section that grows gets shots by itself, first those that the film never had', () => {
  const { board, film } = openBoard({ review, files: [...files.values()], generateState: 'done' });
  const party = () =>
    board.shown
      .getState()
      .entries.flatMap(({ sectionId, rawRow }) => (sectionId === 'party' ? rawRow.start : []));
  const cutFor = (counts: number[]) =>
    film.setState(({ boardEdits }) => ({
      boardEdits: { ...resized(boardEdits, counts), hasNewCuts: true },
    }));
  // One whose file was taken out of the footage can be no shot.
  film.setState(({ boardEdits: { brollSession, ...edits } }) => {
    const batch = brollSession?.batch ?? [];
    // A copy of the last clip in Storage under a file that the footage lacks; it must not turn up
    // among the shots below.
    const gone = batch.slice(-1).map((clip) => ({ ...clip, file: '/day/gone.mp4', score: 1 }));
    const session = brollSession && { ...brollSession, batch: [...batch, ...gone] };
    return { boardEdits: { ...edits, brollSession: session } };
  });
  cutFor([4, 4, 6]);
  // The first four shots stay in place, and the two new ones, 2 and 6, come after them.
  expect(party()).toEqual([0, 4, 8, 12, 2, 6]);
  // The mark is used up by the filling, so cutFor has to set it anew.
  expect(film.getState().boardEdits.hasNewCuts).toBeUndefined();
  cutFor([4, 4, 4]);
  expect(party()).toEqual([0, 4, 8, 12]);
});
