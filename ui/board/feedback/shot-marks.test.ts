/*
 * Presses marks on the shots of a stocked board and follows them to the desktop bridge and on to
 * the service. A press toggles a mark, the bridge stub records the requested pair and answers with
 * clip paths, and the queue then uploads or withdraws that pair. The tests read the recorded
 * pairs, the calls and uploads of the page, and the stored marks. Saving runs on after a press, so
 * each press waits for it to settle before anything is checked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ShotFeedbackPairRequest } from '../../../common/bridge/training.ts';
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { BoardRow } from '../../../common/films/review.ts';
import { type CloudPage, openCloudPage } from '../../../tests/support/cloud-page.ts';
import { memoryKeeper, settle } from '../../../tests/support/open-board.ts';
import { stockedBoard } from '../../../tests/support/stocked-board.ts';
import {
  createShotFeedbackQueue,
  type ShotFeedbackJob,
} from '../../film/queues/shot-feedback-queue.ts';
import { restoreFilm } from '../../film/record.ts';
import { shotFeedbackKey } from '../model/shot-feedback-pair.ts';
import { createShownFilm } from '../shown-film.ts';
import { createShotMarks } from './shot-marks.ts';

let page: CloudPage;
let asked: ShotFeedbackPairRequest[];

beforeEach(() => {
  asked = [];
  page = openCloudPage({
    saveShotFeedbackPair: async (pair) => {
      asked.push(pair);
      const place = { root: '/pairs', pairId: pair.feedbackKey.replace(':', '_') };
      return pair.enabled
        ? { ok: true, bad: '/bad.mp4', good: '/good.mp4', ...place }
        : { ok: true, removed: true, ...place };
    },
  });
  const uploads = { bad: { url: 'put:bad' }, good: { url: 'put:good' } };
  page.answers = ({ path }) => (path.endsWith('/uploads') ? { uploads } : undefined);
});
afterEach(() => {
  vi.unstubAllGlobals();
});

/** Three sections of four shots, four seconds apart. */
const openMarks = (
  boardEdits: BoardEdits = {},
  cloudJobId: string | null = 'job_1',
  keeper = memoryKeeper(),
) => {
  const { board } = stockedBoard();
  const film = createStore<FlowState>(() => ({
    ...restoreFilm({ files: [...board.files.values()] }),
    review: board.review,
    cloudJobId,
    boardEdits,
  }));
  const shown = createShownFilm(
    film,
    createStore(() => board.rates),
  );
  let jobs: ShotFeedbackJob[] = [];
  const marks = createShotMarks({
    film,
    shown,
    keeper,
    queue: createShotFeedbackQueue({
      read: () => jobs,
      write: (next) => {
        jobs = next;
      },
    }),
  });
  // Reading the stored marks starts here and is not awaited, so a press right after opening comes
  // before they are shown.
  marks.follow();
  const press = async (place: number) => {
    const shot = shown.getState().entries[place];
    if (shot) marks.toggle({ ...shot, row: shot.rawRow });
    // Toggling returns no promise, though it starts a save and then a sync; the two waits let both
    // go through.
    await settle();
    await settle();
  };
  return { marks, press };
};

/**
 * The fifth piece of the path is the pair's id, still encoded for the address, so "@" reads "%40".
 */
const told = () => page.calls.map(({ method, path }) => `${method} ${path.split('/')[4]}`);

test('a bad shot is shown to the service beside the nearest one that was kept', async () => {
  const { press } = openMarks({ excluded: ['preparation.mp4@4'] });
  // The excluded shot at 4 cannot serve as the good one, so 0 is paired with 8. It keeps its place
  // on the board, so place 2 is the shot at 8; with 0 marked by then, that one gets 12.
  await press(0);
  await press(2);
  expect(asked.map(({ bad, good }) => [bad?.start, good?.start])).toEqual([
    [0, 8],
    [8, 12],
  ]);
  expect(asked[0]).toMatchObject({ sectionId: 'preparation', boardIdentity: 'job_1' });
  expect(page.puts).toEqual(['/bad.mp4', '/good.mp4', '/bad.mp4', '/good.mp4']);
});

test('what a mark taught is withdrawn with it, also when no good shot is left', async () => {
  const { marks, press } = openMarks({ removed: ['preparation.mp4@8', 'preparation.mp4@12'] });
  await press(0);
  // With 0 marked and 8 and 12 removed, no good shot is left for 4. The mark is kept, but the
  // bridge is not asked.
  await press(1);
  expect(asked).toHaveLength(1);
  page.calls.length = 0;
  // Unmarking skips the need for a pair: 4 is still marked, so there is no good shot here either,
  // yet the withdrawal goes out.
  await press(0);
  expect(asked[1]).toMatchObject({ enabled: false, feedbackKey: 'shot:preparation.mp4@0.000' });
  expect(told()).toEqual(['DELETE shot_preparation.mp4%400.000']);
  expect([...marks.marked.getState()]).toEqual(['shot:preparation.mp4@4.000']);
});

test('who marks a shot before the film’s marks are read loses none of them', async () => {
  const keeper = memoryKeeper();
  const kept = keeper.keep<string[]>('tovix.veloran.shotFeedback.v1:job_1');
  kept.set(['rank:3']);
  const { marks, press } = openMarks({}, 'job_1', keeper);
  // The toggle runs before the first load has ended. It starts from the stored marks, not the
  // shown ones, and drops that load, which would otherwise overwrite the new mark.
  await press(0);
  const own = 'shot:preparation.mp4@0.000';
  expect(kept.get()).toEqual(['rank:3', own]);
  expect([...marks.marked.getState()]).toEqual(['rank:3', own]);
  // Marked by an earlier version.
  await press(2);
  expect(kept.get()).toEqual([own]);
});

test('a mark stays with its moment, whatever rank that has', () => {
  // The key comes from the file and the start: another rank still matches, while a start of 5 or
  // another file does not.
  const row = { file: 'a.mp4', start: 4, section_rank: -9_600_001 };
  const marks = new Set([shotFeedbackKey(row, new Set())]);
  const isMarked = (other: BoardRow) => marks.has(shotFeedbackKey({ ...row, ...other }, marks));
  expect([
    isMarked({ section_rank: 7 }),
    isMarked({ start: 5 }),
    isMarked({ file: 'b.mp4' }),
  ]).toEqual([true, false, false]);
});

test('a film without a job keeps its pairs on this computer', async () => {
  const { press } = openMarks({}, null);
  await press(0);
  expect(asked[0]).toMatchObject({ enabled: true, boardIdentity: 'local' });
  // The bridge still saves the pair, but without a job nothing is queued for the service.
  expect(told()).toEqual([]);
});
