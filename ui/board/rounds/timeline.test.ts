/*
 * Takes a board through an edit, an undo, a build and the loss of its film file, and compares what
 * the listener was told after each step.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openBoard, openRenders, settle } from '../../../tests/support/open-board.ts';
import { type BoardTimeline, followTimeline } from './timeline.ts';

let renders: ReturnType<typeof openRenders>;

beforeEach(() => {
  renders = openRenders();
});
afterEach(() => {
  // Globals that were stubbed for one test must not reach the next.
  vi.unstubAllGlobals();
});

test('a longer film hears of the shown round, and only when it changes', async () => {
  const { board, film } = openBoard({ initialRoundPreparedJobId: 'job_1' });
  const told: (BoardTimeline | null)[] = [];
  followTimeline(board, (timeline) => told.push(timeline));
  const brief = () =>
    told.map((timeline) => timeline && [timeline.moviePath, timeline.clips.length]);
  // Before anything is rendered it is the film that would be.
  expect(brief()).toEqual([[null, 3]]);
  // With a clip excluded there is no round to tell, so null is told once; the undo brings the
  // three clips back.
  board.edit((edits) => ({ ...edits, excluded: ['B1@3'] }));
  expect(brief().at(-1)).toBeNull();
  board.undo();
  const built = board.build.generate();
  await settle();
  // The build ends only after its render does. Settling first gives the render time to be asked
  // for, as the optional call would silently skip a missing one.
  await renders.asked[0]?.finish('/round1.mp4');
  await built;
  expect(brief()).toEqual([[null, 3], null, [null, 3], ['/round1.mp4', 3]]);
  expect(told.at(-1)).toMatchObject({ duration: 5, round: 1, songEnding: { output_end: 5 } });

  // Both changes reach the stores, yet the timeline stays equal to the one last told, so the count
  // stays at four.
  film.setState({ weddingDate: '2026-05-01' });
  board.edit((edits) => ({ ...edits, order: ['A2@1', 'A1@2', 'B1@3'] }));
  expect(told).toHaveLength(4);
  film.setState(({ drafts }) => ({
    drafts: drafts.map((round) => ({ ...round, movieAvailable: false })),
  }));
  expect(brief().at(-1)).toEqual([null, 3]);
});
