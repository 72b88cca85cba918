/*
 * Checks the rules of the movie's chapters on small handmade records, from how a chapter is made
 * to when the whole movie is done. The records hold little more than the fields that a rule needs,
 * with casts where the type asks for more. Each test builds its own input; what outlasts a test is
 * the preset cache, which is keyed by a chapter's id and name.
 */
import { expect, test } from 'vitest';
import type {
  FullMovieChapter,
  MulticamCamera,
} from '../../../common/projects/full-movie-project.ts';
import { formatClockRounded } from '../../shared/format.ts';
import { nextCameraName, normalizeCameras } from './cameras.ts';
import { customChapterPreset } from './chapter-preset.ts';
import { keepsLastFilm } from './chapter-status.ts';
import { chapterForName, chapterHasInputs, chapterMode, migrateChapterList } from './chapters.ts';
import type { MontageTimeline } from './hand-over.ts';
import { restoreMovie } from './movie-record.ts';
import { movieStatus } from './run-report.ts';

// The id counts as well as the engine: `party` means a montage on the opening, but Multicam on an
// added chapter. A pending mode outweighs an engine that is already set.
test.each<[Partial<FullMovieChapter>, string | null]>([
  [{ id: 'party', engine: null }, 'multicam'],
  [{ id: 'party', engine: 'live' }, 'live'],
  [{ id: 'party', engine: 'zaze' }, null],
  [{ id: 'opening', engine: 'multicam' }, 'multicam'],
  [{ id: 'opening', engine: 'live' }, 'live'],
  [{ id: 'opening', engine: 'party' }, 'montage'],
  [{ id: 'ch_1', engine: 'party' }, 'multicam'],
  [{ id: 'ch_1', engine: 'multicam', modePending: true }, null],
  [{ id: 'ch_1' }, 'montage'],
])('the chapter %o is made as %s', (chapter, mode) => {
  expect(chapterMode(chapter as FullMovieChapter)).toBe(mode);
});

// Case, outer spaces and a tab between the words make no difference. An unknown name gives
// undefined, on which `renameChapter` merely changes the name.
test('a name in any spelling means its default chapter', () => {
  expect(chapterForName('  Ceremony \t MULTICAM ')?.id).toBe('ceremony');
  expect(chapterForName('Dances')?.id).toBe('party');
  expect(chapterForName('Speeches')).toBeUndefined();
});

test('chapters of older versions keep their films', () => {
  const multicam = { audioFile: '/rec.wav' };
  const flow = { files: [{ path: '/a.mp4', name: 'a.mp4' }] };
  const chapters = migrateChapterList([
    { id: 'opening', intro: flow },
    { id: 'ceremony', name: 'Ceremony', engine: 'zaze' },
    { id: 'party', engine: 'party', party: multicam },
    { id: 'ch_1', engine: 'party' },
  ]);
  // The old keys `intro` and `party` have become `flow` and `multicam`. The engine `party` stays
  // on the chapter that has a recording, and becomes null on the added one that has nothing.
  expect(chapters).toEqual([
    { id: 'opening', flow },
    { id: 'ceremony', name: 'Ceremony Multicam', engine: 'zaze' },
    { id: 'party', engine: 'party', multicam },
    { id: 'ch_1', engine: null },
  ]);
  // The ceremony counts as empty here because its files are kept in the movie's ceremony record,
  // not in the chapter.
  expect(chapters.map(chapterHasInputs)).toEqual([true, false, true, false]);
  expect(migrateChapterList([{ id: 'party', engine: 'party' }])[0]?.engine).toBe('multicam');
  // An empty list is a valid answer and stays empty; only a missing one gets the five default
  // chapters.
  expect(migrateChapterList([])).toEqual([]);
  expect(migrateChapterList(null)).toHaveLength(5);
});

test('cameras get their roles by their places', () => {
  const cameras = (...list: Partial<MulticamCamera>[]) => list as MulticamCamera[];
  // A shared camera is named by its place, and a lone one gets an empty second camera beside it.
  expect(normalizeCameras(cameras({ id: 'shared_0', name: 'CARD 1', files: ['/a.mp4'] }))).toEqual([
    { id: 'shared_0', name: 'Camera A', role: 'primary', files: ['/a.mp4'] },
    { id: 'b', name: 'Camera B', role: 'wide', files: [] },
  ]);
  const four = cameras(
    { id: 'a' },
    { id: 'b', role: 'angle' },
    { id: 'c', role: 'wide' },
    { id: 'd' },
  );
  // The first place is always the main camera, and the roles of `b` and `c` are kept. `d` has none
  // and stands at index 3, so it becomes an angle; only index 1 would make it the safety camera.
  expect(normalizeCameras(four).map(({ role }) => role)).toEqual([
    'primary',
    'angle',
    'wide',
    'angle',
  ]);
  expect(nextCameraName(cameras({ name: 'Camera A' }, { name: 'Camera C' }))).toBe('Camera B');
});

test('an added chapter tags its footage under its own section, and keeps its preset until renamed', () => {
  const dance = { id: 'ch_1', name: 'First dance' };
  const preset = customChapterPreset(dance);
  expect(preset.parts).toMatchObject([{ id: 'custom_ch_1', label: 'First dance' }]);
  // `toBe` asks for the very same object: the engine is not part of the cache key, while the name
  // is.
  expect(customChapterPreset({ ...dance, engine: null })).toBe(preset);
  expect(customChapterPreset({ ...dance, name: 'Dance' })).not.toBe(preset);
  expect(customChapterPreset({ id: 'reception' }).parts[0]?.id).toBe('reception');
});

test('a length is told to the nearest second', () => {
  // 59.6 rounds up to 60 seconds and so to a full minute. Negative numbers and text count as zero,
  // and 4500 / 60 gives 75 minutes, with no hours split off.
  expect([59.6, -3, 'soon', 4500].map(formatClockRounded)).toEqual([
    '1:00',
    '0:00',
    '0:00',
    '75:00',
  ]);
});

test('a chapter that failed says that its last film stays only where there is one', () => {
  const { ceremony } = restoreMovie({});
  const keeps = (moviePath: string | null) => {
    const timeline = { clips: [{}], moviePath } as unknown as MontageTimeline;
    // One clip is enough for the montage to have a film, and `hasFailed` sets the failed tone, so
    // `moviePath` alone decides.
    return keepsLastFilm({ id: 'closing' }, { hasFailed: true, timeline }, ceremony);
  };
  expect(keeps('/round-1.mp4')).toBe(true);
  // Its cuts came, and the first film of them could not be rendered.
  expect(keeps(null)).toBe(false);
});

test('a movie is done when all of its chapters are, whatever became of its ceremony', () => {
  const result = { cloud: true, jobId: 'job_1', video: '/cut.mp4' };
  const cameras = [{ id: 'a', name: 'Camera A', role: 'primary' as const, files: ['/A.MP4'] }];
  const party = (status: string) => ({
    ...{ id: 'party', name: 'Party', engine: 'multicam' as const },
    multicam: { cameras, result, runState: { status } },
  });
  // The ceremony has cameras and a result too, but no chapter stands for it in the list. All three
  // calls share one result, so the party's run status alone makes the difference, and a film at
  // hand does not hide an error.
  const statusWith = (status: string) =>
    movieStatus(restoreMovie({ chapters: [party(status)], cameras, result }), {});
  expect(statusWith('done')).toBe('done');
  expect(statusWith('error')).toBe('error');
  expect(statusWith('processing')).toBe('processing');
});
