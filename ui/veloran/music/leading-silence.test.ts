/*
 * Runs followLeadingSilence on a real store with a stubbed bridge that reports the same silence
 * for every file.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { Song } from '../../../common/films/songs.ts';
import { restoreFilm } from '../../film/record.ts';
import { followLeadingSilence } from './leading-silence.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

test('a song begins with its first sound, until its user has it begin earlier', async () => {
  const detectSongLeadingSilence = async () => 0.8;
  vi.stubGlobal('window', { desktopBridge: { detectSongLeadingSilence } });
  const songs = [
    { path: '/song.mp3', duration: 60 },
    { path: '/jingle.mp3', duration: 1.2 },
    { path: '/trimmed.mp3', duration: 60, trimStart: 5 },
  ];
  const film = createStore<FlowState>(() => restoreFilm({ songs }));
  const change = (next: Song[]) => film.setState({ songs: next });
  const starts = async () => {
    // A timer fires after the pending promises, so the trims are done when the starts are read.
    await new Promise((later) => setTimeout(later));
    return film.getState().songs.map(({ trimStart }) => trimStart);
  };
  const stop = followLeadingSilence(film, change);
  // The jingle keeps 0 because 0.8 is not below 1.2 - 0.5 = 0.7; the last song keeps the start it
  // was given.
  expect(await starts()).toEqual([0.8, 0, 5]);
  // The change notifies the follower, but this file was asked about already, so 0 stands.
  change(film.getState().songs.map((song) => ({ ...song, trimStart: 0 })));
  expect((await starts())[0]).toBe(0);
  stop();
});
