import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { MusicBedResult } from '../../common/bridge/renders.ts';
import type { Song } from '../../common/films/songs.ts';
import { type BedStatus, createMusicBed } from './music-bed.ts';
import { restoreFilm } from './record.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

const settle = () => new Promise((resolve) => setTimeout(resolve));

test('all who ask for a bed get that of the songs that there are once it is mixed', async () => {
  const finish: ((path: string) => void)[] = [];
  const gone = new Set<string>();
  vi.stubGlobal('window', {
    desktopBridge: {
      buildVeloranMusicBed: () =>
        new Promise<MusicBedResult>((resolve) => {
          finish.push((path) => resolve({ ok: true, path, duration: 60 }));
        }),
      audioWaveform: async () => null,
      checkFilesExist: async (paths: string[]) => paths.map((path) => !gone.has(path)),
    },
  });
  const song = { path: '/a.mp3', duration: 60 } as Song;
  const film = createStore(() => restoreFilm({ songs: [song] }));
  const bed = createMusicBed(
    film,
    createStore(() => ({ bed: 'idle' as BedStatus })),
  );

  const waiting = [bed.build(), bed.build()];
  await settle();
  finish[0]?.('/bed-a.wav');
  expect((await Promise.all(waiting)).map((built) => built?.path)).toEqual([
    '/bed-a.wav',
    '/bed-a.wav',
  ]);
  expect(finish).toHaveLength(1);

  expect((await bed.build())?.path).toBe('/bed-a.wav');
  gone.add('/bed-a.wav');
  const again = bed.build();
  await settle();
  finish[1]?.('/bed-a2.wav');
  expect((await again)?.path).toBe('/bed-a2.wav');

  bed.drop();
  const outdated = bed.build();
  film.setState({ songs: [{ ...song, path: '/b.mp3' }] });
  const current = bed.build();
  await settle();
  finish[3]?.('/bed-b.wav');
  finish[2]?.('/bed-a.wav');
  expect((await Promise.all([outdated, current])).map((built) => built?.path)).toEqual([
    '/bed-b.wav',
    '/bed-b.wav',
  ]);
  expect(film.getState().musicBed?.path).toBe('/bed-b.wav');
});
