/*
 * Checks that a film's board is brought back from the disk when the film opens, and written before
 * another takes its place. The film, the changes and the camera are the real ones, while the disk
 * is a map of JSON texts that the test can read. The first test takes one followed board through
 * three jobs, because a change of job sets off both the saving and the restoring.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { smallReview } from '../../tests/support/board.ts';
import { restoreFilm } from '../film/record.ts';
import { createCamera } from './canvas/camera.ts';
import { createBoardChanges } from './changes.ts';
import { followView } from './kept-view.ts';
import { createShownFilm } from './shown-film.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Stops before the number of the job, which each use adds.
 */
const VIEW_KEY = 'tovix.veloran.boardView.v3:job_';

const openView = (stored: Record<string, unknown>) => {
  const kept = new Map(Object.entries(stored).map(([key, value]) => [key, JSON.stringify(value)]));
  const film = createStore(() =>
    restoreFilm({
      review: smallReview(),
      cloudJobId: 'job_1',
      sections: [{ id: 'party' }, { id: 'outdoor' }],
      drafts: ['/1.mp4', '/2.mp4'].map((moviePath) => ({ moviePath, picks: [] })),
    }),
  );
  const changes = createBoardChanges(film);
  const camera = createCamera();
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    // The map is set before the promise is returned, so a write can be read right after what
    // caused it.
    writeItem: async (key: string, value: string) => void kept.set(key, value),
  };
  const shown = createShownFilm(
    film,
    createStore(() => ({ fpsByPath: {}, inCameraSlowByPath: {} })),
  );
  // Restores as soon as it is called, so the stored values have to be in the map by now.
  const stop = followView({ changes, camera, disk: storage, shown });
  const read = (key: string) => JSON.parse(kept.get(key) ?? 'null');
  return { film, changes, camera, stop, read };
};

test('each film finds its board as it was left', () => {
  const place = { x: 5, y: 6 };
  const view = { positions: { party: place }, collapsed: [], reservesOpen: 'party' };
  // The first camera has no usable zoom and the second is whole; a shown round is kept for the
  // first job alone.
  const { film, changes, camera, stop, read } = openView({
    [`${VIEW_KEY}1`]: { ...view, camera: { x: 1, y: 2, zoom: null } },
    [`${VIEW_KEY}2`]: { ...view, camera: { x: 1, y: 2, zoom: 3 } },
    'tovix.veloran.dockRound.v2:job_1': '/1.mp4',
  });
  expect(changes.view.getState()).toMatchObject({ ...view, dockRound: '/1.mp4' });
  // A camera that cannot be used is fitted as soon as the board is seen.
  const bounds = { left: 0, top: 0, right: 300, bottom: 32 };
  // Bounds 300 wide in a width of 332 leave 16 on either side, hence the x of 16.
  camera.settle(() => ({ bounds, width: 332, height: 500, isAllOpen: false }));
  expect(camera.state.getState()).toEqual({ x: 16, y: 26, zoom: 1 });

  // The save timer has not run when the job changes, so the change itself must write this. The
  // camera is kept as null because nobody moved it after it was fitted.
  changes.arrange((arranged) => ({ ...arranged, collapsed: ['party'] }));
  film.setState({ cloudJobId: 'job_2' });
  expect(read(`${VIEW_KEY}1`)).toMatchObject({ collapsed: ['party'], camera: null });
  expect(camera.state.getState()).toEqual({ x: 1, y: 2, zoom: 3 });
  // No shown round is kept for the second job, so the last draft is taken.
  expect(changes.view.getState()).toMatchObject({ collapsed: [], dockRound: '/2.mp4' });
  // Nothing of another film can be brought back.
  changes.undo();
  expect(changes.view.getState().collapsed).toEqual([]);

  // Nothing is kept for the third job: its sections start collapsed, with places from the overview
  // layout.
  film.setState({ cloudJobId: 'job_3' });
  expect(changes.view.getState()).toMatchObject({
    collapsed: ['party', 'outdoor'],
    // No shot is in the party, and no place is left free for it.
    positions: { outdoor: { x: 0, y: 0 } },
  });
  // Left before it was seen, it is fitted next time.
  changes.arrange((arranged) => ({ ...arranged, collapsed: [] }));
  // Runs out the save timer, so this write comes from waiting and not from leaving.
  vi.runAllTimers();
  expect(read(`${VIEW_KEY}3`).camera).toBeNull();
  camera.look({ x: 7, y: 8, zoom: 1 });
  // The look set the timer waiting again, and stopping writes at once what would otherwise be
  // lost.
  stop();
  expect(read(`${VIEW_KEY}3`).camera).toEqual({ x: 7, y: 8, zoom: 1 });
});

test('where nobody knows what was shown, it is the round that the edits belong to', () => {
  const { film, changes } = openView({});
  // The longer id makes it a film with nothing kept. Id and edits change in one update, so the
  // restore that it sets off already sees the new edits.
  const shownWith = (activeRoundPath?: string) => {
    film.setState(({ cloudJobId }) => ({
      cloudJobId: `${cloudJobId}1`,
      boardEdits: { activeRoundPath },
    }));
    return changes.view.getState().dockRound;
  };
  expect([shownWith('/1.mp4'), shownWith(), shownWith('')]).toEqual(['/1.mp4', '/2.mp4', null]);
});
