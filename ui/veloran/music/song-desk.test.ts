/*
 * Checks that browse on the song desk finds out a song's length by itself when no page is open to
 * do it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { Song } from '../../../common/films/songs.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { restoreFilm } from '../../film/record.ts';
import type { Flow } from '../flow/flow.ts';
import { createSongDesk } from './song-desk.ts';

afterEach(() => vi.unstubAllGlobals());

test('a song whose dialog outlived the page gets its length all the same', async () => {
  const film = createStore<FlowState>(() => restoreFilm({}));
  // The dialog answers with a path, and the probe gives 42 s for whichever path it is asked about.
  openCloudPage({
    selectFile: async () => '/late.mp3',
    probeDurations: async ([path = '']) => ({ ok: true, durationsByPath: { [path]: 42 } }) as never,
  });
  const music = { changeSongs: (songs: Song[]) => film.setState({ songs }) };
  // open is never called, so browse goes on after put and probes the file; the length then also
  // sets trimEnd.
  await createSongDesk({ film, music } as Flow).browse(0);
  expect(film.getState().songs).toMatchObject([{ path: '/late.mp3', duration: 42, trimEnd: 42 }]);
});
