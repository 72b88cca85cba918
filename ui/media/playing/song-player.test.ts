/*
 * Runs the real song player against a mocked mix and a mocked file reader, so no sound is made and
 * no file is read. Each test settles the read by hand, fires media events on a bare EventTarget
 * that stands for the audio element, and checks the player's state. Animation frames are queued
 * but never run, so the length of that queue tells whether playback has started.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Song } from '../../../common/films/songs.ts';

const { mix, read } = vi.hoisted(() => ({
  mix: {
    ...{ open: vi.fn(), play: vi.fn(), stand: vi.fn(), keepUp: vi.fn(), fade: vi.fn() },
    ...{ heard: () => [], leader: () => null, clear: vi.fn(), close: vi.fn() },
  },
  read: vi.fn(),
}));
vi.mock('./song-mix.ts', () => ({ createSongMix: () => mix }));
vi.mock('./song-blob.ts', () => ({ loadSongBlob: read }));

import { createSongPlayer } from './song-player.ts';

let frames: (() => void)[];

beforeEach(() => {
  frames = [];
  vi.stubGlobal('document', new EventTarget());
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => frames.push(draw));
  vi.stubGlobal('cancelAnimationFrame', () => {});
  // The tests wait for a call of open, and one left from an earlier test would end that wait too
  // soon.
  mix.open.mockReset();
});
afterEach(() => vi.unstubAllGlobals());

const song = (duration: number): Song => ({
  ...{ path: '/song.mp3', name: 'song', duration, trimStart: 0, trimEnd: duration, startTime: 0 },
  ...{ fadeIn: 0, fadeOut: 0 },
});

test('who presses Play while a song is read hears it from there on once it is open', async () => {
  let arrive = (_file: Blob) => {};
  read.mockReturnValue(
    new Promise<Blob>((resolve) => {
      arrive = resolve;
    }),
  );
  const element = Object.assign(new EventTarget(), { duration: 90 });
  mix.open.mockReturnValue([element]);

  // The learned length comes back as a new list with the same path: the player moves to its place
  // again but does not reload.
  const player = createSongPlayer((_path, duration) => player.take([song(duration)]));
  player.take([song(0)]);
  const close = player.open();
  player.toggle();
  expect(player.state.getState()).toMatchObject({ playing: true, waiting: true });
  expect(frames).toHaveLength(0);

  arrive(new Blob());
  await vi.waitFor(() => expect(mix.open).toHaveBeenCalled());
  // The first event delivers the length of 90, the second settles the wait for metadata; without
  // it playback would never start.
  for (const event of ['durationchange', 'loadedmetadata']) element.dispatchEvent(new Event(event));
  await vi.waitFor(() => expect(frames).toHaveLength(1));
  expect(mix.play).toHaveBeenLastCalledWith([song(90)], 0);
  expect(player.state.getState()).toMatchObject({ playing: true, waiting: false });
  close();
});

test.each([
  [true, '“song” cannot be played. Choose it in another format: MP3, WAV or M4A.'],
  [false, 'Could not load this song. Check that its drive is connected.'],
])('a song that cannot be read, while its file is there: %s', async (isThere, trouble) => {
  const checkFilesExist = async () => [isThere];
  vi.stubGlobal(
    'window',
    Object.assign(new EventTarget(), {
      desktopBridge: { checkFilesExist, resolveMediaPaths: async () => [] },
    }),
  );
  // Fails a single read; the message then depends on what checkFilesExist answers.
  read.mockRejectedValueOnce(new Error('Song unavailable'));
  const player = createSongPlayer();
  player.take([song(90)]);
  const close = player.open();
  await vi.waitFor(() => expect(player.state.getState().trouble).toBe(trouble));
  close();
});

test('Play reads a song again that could not be read', async () => {
  read.mockRejectedValueOnce(new Error('Song unavailable'));
  const player = createSongPlayer();
  player.take([song(90)]);
  const close = player.open();
  await vi.waitFor(() => expect(player.state.getState().trouble).not.toBe(''));

  const element = new EventTarget();
  read.mockResolvedValue(new Blob());
  mix.open.mockReturnValue([element]);
  // With trouble shown and nothing ready, this loads again. Loading first pauses, and only then is
  // playing set, so the song starts once its metadata is there.
  player.toggle();
  await vi.waitFor(() => expect(mix.open).toHaveBeenCalled());
  element.dispatchEvent(new Event('loadedmetadata'));
  await vi.waitFor(() => expect(frames).toHaveLength(1));
  expect(player.state.getState()).toMatchObject({ playing: true, waiting: false, trouble: '' });
  close();
});
