/*
 * Checks that `createMusicBed` shares one mix among callers, reuses a bed whose file exists, and
 * never hands out one for songs that have since changed. The desktop bridge is stubbed on
 * `window`: the first test ends each mix by hand to control the order, the second runs on fake
 * timers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { MusicBedResult } from '../../common/bridge/renders.ts';
import type { Song } from '../../common/films/songs.ts';
import { type BedStatus, createMusicBed } from './music-bed.ts';
import { restoreFilm } from './record.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Lets pending promise callbacks run, so that a requested mix has reached the bridge and left its
 * resolver in `finish`.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

test('all who ask for a bed get that of the songs that there are once it is mixed', async () => {
  // One resolver for each mix, in the order they were started.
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

  // No resolver is called here: the known bed is returned once its file is found, without mixing.
  expect((await bed.build())?.path).toBe('/bed-a.wav');
  gone.add('/bed-a.wav');
  const again = bed.build();
  await settle();
  finish[1]?.('/bed-a2.wav');
  expect((await again)?.path).toBe('/bed-a2.wav');

  // Without this the known bed would answer for the old song, and no third mix would start.
  bed.drop();
  const outdated = bed.build();
  film.setState({ songs: [{ ...song, path: '/b.mp3' }] });
  const current = bed.build();
  await settle();
  // The newer mix ends first. The older one then finds its songs outdated, stores nothing, and its
  // caller builds again and gets the newer bed.
  finish[3]?.('/bed-b.wav');
  finish[2]?.('/bed-a.wav');
  expect((await Promise.all([outdated, current])).map((built) => built?.path)).toEqual([
    '/bed-b.wav',
    '/bed-b.wav',
  ]);
  expect(film.getState().musicBed?.path).toBe('/bed-b.wav');
});

test('a volume that is drawn while the music is mixed has it mixed once more, at its end', async () => {
  vi.useFakeTimers();
  const mixed: (number | undefined)[] = [];
  const buildVeloranMusicBed = async ([song]: Song[]): Promise<MusicBedResult> => {
    mixed.push(song?.volume);
    await new Promise((resolve) => setTimeout(resolve, 100));
    return { ok: true, path: '/bed.wav', duration: 60 };
  };
  vi.stubGlobal('window', {
    desktopBridge: { buildVeloranMusicBed, audioWaveform: async () => null },
  });
  const song = { path: '/a.mp3', duration: 60, volume: 1 } as Song;
  const film = createStore(() => restoreFilm({ songs: [song] }));
  const bed = createMusicBed(
    film,
    createStore(() => ({ bed: 'idle' as BedStatus })),
  );
  const stop = bed.follow();
  // Just past the 450 ms pause, so the first mix, which takes 100 ms, is still running when the
  // volume changes.
  await vi.advanceTimersByTimeAsync(460);
  for (let volume = 0.9; volume > 0.1; volume -= 0.1) {
    film.setState({ songs: [{ ...song, volume }] });
    // Changes 50 ms apart keep restarting the pause, so only the last one leads to a mix.
    await vi.advanceTimersByTimeAsync(50);
  }
  await vi.advanceTimersByTimeAsync(1000);
  // The last volume is read from the store because repeated subtraction of 0.1 leaves a rounding
  // error.
  expect(mixed).toEqual([1, film.getState().songs[0]?.volume]);
  stop();
});
