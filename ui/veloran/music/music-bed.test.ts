/*
 * Checks how createMusicBed shares a mix between callers and what becomes of one that the songs
 * have outrun. The bridge is stubbed so that the test decides when, and in which order, each mix
 * ends.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { MusicBedResult } from '../../../common/bridge/renders.ts';
import type { Song } from '../../../common/films/songs.ts';
import { restoreFilm } from '../flow/record.ts';
import { createMusicState } from './music.ts';
import { createMusicBed } from './music-bed.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

test('all who ask for a bed while it is mixed get it, unless the songs changed', async () => {
  // One entry for each call to the bridge, in the order of the calls.
  const finish: ((path: string) => void)[] = [];
  vi.stubGlobal('window', {
    desktopBridge: {
      buildVeloranMusicBed: () =>
        new Promise<MusicBedResult>((resolve) => {
          finish.push((path) => resolve({ ok: true, path, duration: 60 }));
        }),
      audioWaveform: async () => null,
    },
  });
  const song = { path: '/a.mp3', duration: 60 } as Song;
  const film = createStore(() => restoreFilm({ songs: [song] }));
  const bed = createMusicBed(film, createMusicState());

  const waiting = [bed.build(), bed.build()];
  // Gives build the chance to reach the bridge before its mix is finished.
  await Promise.resolve();
  finish[0]?.('/bed-a.wav');
  expect((await Promise.all(waiting)).map((built) => built?.path)).toEqual([
    '/bed-a.wav',
    '/bed-a.wav',
  ]);
  expect(finish).toHaveLength(1);

  // Without the drop, the finished bed could answer the next build and no second mix would start.
  bed.drop();
  const outdated = bed.build();
  film.setState({ songs: [{ ...song, path: '/b.mp3' }] });
  const current = bed.build();
  await Promise.resolve();
  // The newer mix ends first, so the older one arrives late: it must give its caller null and
  // leave /bed-b.wav in the film.
  finish[2]?.('/bed-b.wav');
  finish[1]?.('/bed-a.wav');
  expect(await outdated).toBeNull();
  expect((await current)?.path).toBe('/bed-b.wav');
  expect(film.getState().musicBed?.path).toBe('/bed-b.wav');
});
