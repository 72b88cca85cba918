/*
 * Checks that a first round which failed for want of files is tried again once they can be found.
 * The film, the first round and a bare build state are real stores, while file lookups answer from
 * a flag and time is moved by hand. An error is put into the build state, and the watcher is
 * expected to clear it and raise the attempt.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { SOURCES_AWAY } from '../../../common/bridge/renders.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import { smallReview } from '../../../tests/support/board.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { createFirstRound } from '../../film/first-round.ts';
import { restoreFilm } from '../../film/record.ts';
import type { Build, BuildState } from './build.ts';
import { followLostSources } from './follow-lost-sources.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// One error has just the general message, the other lists its files; both have to lead to a new
// try.
test.each([
  ['its drive', { message: SOURCES_AWAY }],
  ['a song under its speech', { message: '1 file is offline: 1.mp4', files: ['/card/1.mp4'] }],
])('a first round that lacked %s is tried again when that is back', async (_what, lack) => {
  vi.useFakeTimers();
  let isThere = false;
  openCloudPage({
    resolveMediaPaths: async (paths) => paths.map((path) => ({ path, exists: isThere })),
  });
  // These listeners do nothing, so the new look at the files has to come from passing time.
  Object.assign(window, { addEventListener() {}, removeEventListener() {} });
  const film = createStore<FlowState>(() =>
    restoreFilm({
      review: smallReview(),
      cloudJobId: 'job_1',
      songs: [{ path: '/song.mp3', name: 'First dance' }],
      files: [{ path: '/card/1.mp4', name: '1.mp4' }],
    }),
  );
  const firstRound = createFirstRound(film);
  const error = { ...lack, sectionId: null, recoverable: false };
  const state = createStore<BuildState>(() => ({ status: null, isFitting: false, error: null }));
  const dismissError = () => state.setState({ error: null });
  const stop = followLostSources({ film, firstRound, build: { state, dismissError } as Build });

  state.setState({ error });
  await vi.advanceTimersByTimeAsync(7000);
  // While the files are away, waiting alone must neither clear the error nor use up an attempt.
  expect([state.getState().error, firstRound.state.getState().attempt]).toEqual([error, 0]);
  isThere = true;
  await vi.advanceTimersByTimeAsync(3000);
  // The raised attempt is what lets the automatic first round build again for the same job.
  expect([state.getState().error, firstRound.state.getState().attempt]).toEqual([null, 1]);
  stop();
});
