/*
 * Checks when createRewrittenSongs takes over a song file that differs from what the film knows of
 * it, and when it must leave the film alone. The bridge is stubbed with a file stamp and a length,
 * and changeSongs mostly writes straight to the store, so the songs in the film show the result.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FileStamp } from '../../../common/bridge/media.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { Song } from '../../../common/films/songs.ts';
import { smallReview } from '../../../tests/support/board.ts';
import { restoreFilm } from '../../film/record.ts';
import { createRewrittenSongs } from './rewritten-songs.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a song that is exported anew while its film is made is taken once that is on its board', async () => {
  vi.useFakeTimers();
  const desktopBridge = {
    // Differs from the stamp in the song below, which marks the file as rewritten.
    statFile: async () => ({ size: 2, mtimeMs: 2 }),
    probeDurations: async () => ({ durationsByPath: { '/song.wav': 70 } }),
  };
  vi.stubGlobal('window', { desktopBridge });
  const song = { path: '/song.wav', duration: 60, trimEnd: 60, file: { size: 1, mtimeMs: 1 } };
  const film = createStore<FlowState>(() =>
    restoreFilm({ songs: [song], cloudJobId: 'job_1', generateState: 'running' }),
  );
  const { take } = createRewrittenSongs(film, (songs: Song[]) => film.setState({ songs }));
  // take is started before the clock moves, because under fake timers a wait inside it would not
  // end by itself.
  const look = () => Promise.all([take(), vi.advanceTimersByTimeAsync(1000)]);
  await look();
  // The old stamp stays along with the old length, so a later look still sees the difference.
  expect(film.getState().songs).toMatchObject([{ duration: 60, file: song.file }]);
  film.setState({ review: smallReview() });
  await look();
  // A review alone is not enough; the song changes only once the prepared round bears the id of
  // the film's job.
  expect(film.getState().songs).toMatchObject([{ duration: 60 }]);
  film.setState({ initialRoundPreparedJobId: 'job_1' });
  await look();
  expect(film.getState().songs).toMatchObject([{ duration: 70, selectionRevision: 1 }]);
});

test('a step that brings a song back as it was read before has its new music too', async () => {
  vi.useFakeTimers();
  const file = { size: 2, mtimeMs: 2 };
  const desktopBridge = {
    statFile: async () => file,
    probeDurations: async () => ({ durationsByPath: { '/song.wav': 70 } }),
  };
  vi.stubGlobal('window', {
    desktopBridge,
    // follow listens for the window's focus, so the stub needs both methods.
    addEventListener: () => {},
    removeEventListener: () => {},
  });
  // Matches the file on the disk, so the look at opening changes nothing.
  const song = { path: '/song.wav', duration: 70, trimEnd: 70, file };
  const film = createStore<FlowState>(() => restoreFilm({ songs: [song] }));
  const songs = createRewrittenSongs(film, (changed: Song[]) => film.setState({ songs: changed }));
  const stop = songs.follow();
  const [now] = film.getState().songs;
  // Stands for an undo: the stamp is an object that the list before did not hold, which makes the
  // follower look again and find the newer file.
  film.setState({ songs: [{ ...now, duration: 60, file: { size: 1, mtimeMs: 1 } } as Song] });
  await vi.advanceTimersByTimeAsync(1000);
  expect(film.getState().songs).toMatchObject([{ duration: 70, file }]);
  stop();
});

test('a song that was away as it was chosen has its length once it is there', async () => {
  // Null is the answer for a file that cannot be found, and take then leaves the song without a
  // length.
  const statFile = vi.fn(async (): Promise<FileStamp | null> => null);
  const probeDurations = async () => ({ durationsByPath: { '/song.wav': 70 } });
  vi.stubGlobal('window', { desktopBridge: { statFile, probeDurations } });
  const film = createStore<FlowState>(() => restoreFilm({ songs: [{ path: '/song.wav' }] }));
  const { take } = createRewrittenSongs(film, (songs: Song[]) => film.setState({ songs }));
  const lengthNow = async () => {
    await take();
    return film.getState().songs[0]?.duration;
  };
  expect(await lengthNow()).toBe(0);
  statFile.mockResolvedValue({ size: 2, mtimeMs: 2 });
  // The first stamp is stored as the song's own and its length is 0, so it is probed at once;
  // nothing counts as rewritten, and no timers are needed.
  expect(await lengthNow()).toBe(70);
});

test('nobody waits for ever for a drive that does not answer', async () => {
  vi.useFakeTimers();
  // This promise never settles, so take can only end through a time limit.
  vi.stubGlobal('window', { desktopBridge: { statFile: () => new Promise(() => {}) } });
  const film = createStore<FlowState>(() => restoreFilm({ songs: [{ path: '/song.wav' }] }));
  const taken = vi.fn();
  void createRewrittenSongs(film, () => {})
    .take()
    .then(taken);
  // Sets just an upper bound: take must have resolved within two minutes of the fake clock.
  await vi.advanceTimersByTimeAsync(120_000);
  expect(taken).toHaveBeenCalled();
});

test('the song of another wedding, whose clips lie in the places of a film’s own, is not taken', async () => {
  const desktopBridge = {
    statFile: async () => ({ size: 2, mtimeMs: 2 }),
    probeDurations: async () => ({ durationsByPath: { '/song.wav': 70 } }),
    // The clip's place holds another file, which is what makes take give up before it looks at any
    // song.
    resolveMediaPaths: async ([path]: string[]) => [{ path, exists: false, isOther: true }],
  };
  vi.stubGlobal('window', { desktopBridge });
  const song = { path: '/song.wav', duration: 60, file: { size: 1, mtimeMs: 1 } };
  const files = [{ path: '/C0001.MP4', name: 'C0001.MP4', bytes: 7 }];
  const film = createStore<FlowState>(() => restoreFilm({ songs: [song], files }));
  const changed = vi.fn();
  await createRewrittenSongs(film, changed).take();
  // The stamp and the length both differ, so without that check the song would have been changed.
  expect(changed).not.toHaveBeenCalled();
});
