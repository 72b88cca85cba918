/*
 * Follows a song from being chosen to having its analysis, against a stubbed cloud page. Each test
 * sets the page's answers, lets an analysis follow a film store, and waits for the film's
 * analysisState to change. The songs are built with the same list functions that give a song its
 * place and its length.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState, StoredFlow } from '../../../common/films/flow.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { withDuration, withSongAt } from '../../film/model/song-list.ts';
import { restoreFilm } from '../../film/record.ts';
import { createAnalysis } from './analysis.ts';
import { createMusicState } from './music.ts';

/**
 * A beat each half second, from 0 to 49.5: this fits both the 120 bpm of the answers and the
 * songs' 50 seconds.
 */
const beats = Array.from({ length: 100 }, (_beat, index) => index / 2);

// Runs after a failed test too, so fake timers and the stubbed storage do not reach the next one.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a song that was heard before is ready as soon as its length is known', async () => {
  const page = openCloudPage();
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} });
  page.answers = ({ method, path }) => {
    if (path === '/veloran/song-analysis') return { analysisId: 'a', upload: { url: 'put:' } };
    return method === 'GET' ? { status: 'done', result: { bpm: 120, beats } } : undefined;
  };
  const film = createStore<FlowState>(() => restoreFilm({}));
  const analysis = createAnalysis(film, createMusicState());
  const stop = analysis.follow();
  // The song comes in with a duration of 0; its 50 seconds follow only after the pause.
  film.setState({ songs: withSongAt([], 0, '/song.mp3') });
  // The file is read meanwhile.
  await new Promise((later) => setTimeout(later, 50));
  film.setState(({ songs }) => ({ songs: withDuration(songs, '/song.mp3', 50) }));
  await vi.waitFor(() => expect(film.getState().analysisState).toBe('done'));
  // Chosen again, the file may hold another song.
  analysis.restart([]);
  // Checked without a wait: restart has to drop the old result and set the state at once.
  expect(film.getState()).toMatchObject({ analysisState: 'running', songAnalyses: {} });
  stop();
});

test('a song whose folder is found elsewhere while it is listened to is heard there', async () => {
  const page = openCloudPage();
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} });
  const songAt = (path: string) => withDuration(withSongAt([], 0, path), path, 50);
  const film = createStore<FlowState>(() => restoreFilm({ songs: songAt('/old/moved.mp3') }));
  page.answers = ({ method, path }) => {
    if (path === '/veloran/song-analysis') return { analysisId: 'a', upload: { url: 'put:' } };
    if (method !== 'GET') return undefined;
    // The song moves while its result is being fetched, so the answer belongs to a path that the
    // film no longer has.
    film.setState({ songs: songAt('/new/moved.mp3') });
    return { status: 'done', result: { bpm: 120, beats } };
  };
  const stop = createAnalysis(film, createMusicState()).follow();
  await vi.waitFor(() => expect(film.getState().analysisState).toBe('done'));
  // The array makes the path a single key; as a plain string it would be split at the dot before
  // mp3.
  expect(film.getState().songAnalyses).toHaveProperty(['/new/moved.mp3']);
  stop();
});

test.each([
  ['stays open', false],
  ['was left and opened again', true],
])(
  'a song that was not sent for want of the service is heard once that answers: its film %s',
  async (how, isReopened) => {
    // Set before the analysis starts, so that its timers are fake ones and the minute below passes
    // at once.
    vi.useFakeTimers();
    const page = openCloudPage();
    vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} });
    let isAway = true;
    page.answers = ({ method, path }) => {
      if (isAway) throw new TypeError('Failed to fetch');
      if (path === '/veloran/song-analysis') return { analysisId: 'a', upload: { url: 'put:' } };
      return method === 'GET' ? { status: 'done', result: { bpm: 120, beats } } : undefined;
    };
    // What was heard once is known in the whole page.
    const path = `/film that ${how}.mp3`;
    const songs = withDuration(withSongAt([], 0, path), path, 50);
    const open = (stored: StoredFlow) => {
      const film = createStore<FlowState>(() => restoreFilm(stored));
      return { film, stop: createAnalysis(film, createMusicState()).follow() };
    };
    const first = open({ songs });
    await vi.advanceTimersByTimeAsync(60_000);
    expect(first.film.getState().analysisState).toBe('error');
    if (isReopened) first.stop();
    // Reopening builds a new store and a new analysis from the state that the first left, its
    // 'error' included.
    const { film, stop } = isReopened ? open(first.film.getState()) : first;
    isAway = false;
    // Nothing calls restart here: the analysis has to try again by itself within these 20 seconds.
    await vi.advanceTimersByTimeAsync(20_000);
    expect(film.getState().analysisState).toBe('done');
    stop();
  },
);
