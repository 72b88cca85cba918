/*
 * Checks what a chapter reports to its movie: that it is ready, what is missing, or neither. Each
 * case opens a real movie and chapter film over a faked page, lets the timers run for a second and
 * reads the report the movie received. The base flow is complete, so each case spoils just the
 * part it is about.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { scanOf, smallContract } from '../../../tests/support/film.ts';
import { mapStorage } from '../../../tests/support/map-storage.ts';
import { createProjectStorage } from '../../projects/storage/project-storage.ts';
import { createMovie } from '../movie.ts';
import { createChapterFilm } from './chapter-film.ts';

// Fake timers and stubbed globals would otherwise leak into the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const path = '/dance.mp4';
const files = [0, 1].map((clip) => ({
  path: `/${clip}.mp4`,
  name: `${clip}.mp4`,
  tag: 'party',
  duration: 5,
}));
const beats = [0, 0.5, 1, 1.5, 2, 2.5, 3, 3.5];

/** What the chapter tells the movie of a film that is set up in it. */
const toldOf = async (stored: StoredFlow, { bpm = 128, away = false } = {}) => {
  vi.useFakeTimers();
  // `away` makes both file lookups answer that nothing exists, as with a drive that is not
  // connected.
  openCloudPage({
    detectSongLeadingSilence: async () => 0,
    checkFilesExist: async (paths) => paths.map(() => !away),
    resolveMediaPaths: async (paths) => paths.map((path) => ({ path, exists: !away })),
    buildVeloranMusicBed: async () => ({ ok: true, path: '/bed.wav', duration: 4 }),
    audioWaveform: async () => null,
    probeFramerates: async (paths) => ({
      ok: true,
      fpsByPath: Object.fromEntries(paths.map((file) => [file, 25])),
      inCameraSlowByPath: {},
    }),
  });
  Object.assign(window, { addEventListener: () => {}, removeEventListener: () => {} });
  const storage = createProjectStorage({
    browserStorage: mapStorage(new Map()),
    bridge: () => undefined,
    owner: () => 'usr_1',
    chapterWriter: () => undefined,
  });
  const movie = createMovie({ projectId: null, initial: null, storage, getUserId: () => 'usr_1' });
  // `stored` is spread last so that a case can replace any part: `dupScan: null` takes away the
  // scan set above it.
  const flow: StoredFlow = {
    ...{ chapterStorageId: 'outro_1', files, dupScan: scanOf(files) },
    songs: [{ path, name: 'Dance', duration: 4 }],
    songAnalyses: { [path]: { bpm, beats } },
    sections: [{ id: 'party', label: 'Outdoor', start: 0, end: 4 }],
    preflightContract: smallContract(),
    ...stored,
  };
  const chapter = { id: 'closing', name: 'Outro', flow } as FullMovieChapter;
  const close = createChapterFilm(movie, chapter).open();
  // Moves the fake clock on and lets promises settle in between, so delayed and asynchronous steps
  // can finish before the report is read.
  await vi.advanceTimersByTimeAsync(1000);
  // Read before closing, because the readiness report is set to null when its follower stops.
  const { api } = movie.reports.getState().closing ?? {};
  close();
  // Gives true when ready, otherwise the text of what is missing, or null when the chapter is
  // neither.
  return api?.ready || api?.missing;
};

// The clips run at 25 frames per second, which is enough at 128 bpm but not at 90. A missing scan
// is named only while the footage can be reached; with the drive away the same flow is not ready,
// yet reports nothing missing.
test('a chapter is ready, or tells what stands in its way', async () => {
  expect(await toldOf({})).toBe(true);
  expect(await toldOf({}, { bpm: 90 })).toBe('a faster song or high-FPS footage');
  expect(await toldOf({ dupScan: null })).toBe('another footage check');
  expect(await toldOf({ dupScan: null }, { away: true })).toBeNull();
});
