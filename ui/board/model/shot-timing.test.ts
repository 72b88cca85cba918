/*
 * Pins down which stretch of its source a cut plays and at what speed. The speed rules are checked
 * first on bare values; the later tests put a changed row behind the last cut of a small review,
 * build the film's entries from it and time that entry. Chosen windows, Storage ranges, file ends
 * and speeds set by hand each get their own cases.
 */
import { expect, test } from 'vitest';
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardRow, EditWindow } from '../../../common/films/review.ts';
import { boardSource, smallReview } from '../../../tests/support/board.ts';
import { clipSpeed, speedForShot } from './clip-speed.ts';
import { type FilmEntry, filmEntries } from './film-entries.ts';
import { shotSettingsKey } from './shot-settings.ts';
import { shotTiming } from './shot-timing.ts';

const contract = (auto_slow?: boolean) => ({ slots: [], content_sections: [], auto_slow });

// Each case changes only what it names in the usual shot of 60 frames and one second. The pair of
// three and two seconds shows that length alone slows a shot only above two.
test.each([
  ['footage of 25 frames ignores what is wished', { fps: 25, requestedSpeed: 0.5 }, 1],
  ['the camera slowed it down itself', { inCameraSlow: true, requestedSpeed: 0.5 }, 1],
  ['the user decides first', { duration: 3, requestedSpeed: 1 }, 1],
  ['a long shot', { duration: 3 }, 0.5],
  ['a shot of two seconds', { duration: 2 }, 1],
  ['a fast song', { duration: 3, contract: contract(false) }, 1],
  ['a fast song, as it was edited', { contract: contract(false), editorialSpeed: 0.7 }, 0.7],
  ['a detail of a fast song', { contract: contract(false), detail: true }, 0.5],
])('%s', (_case, shot, speed) => {
  const usual = { fps: 60, inCameraSlow: false, contract: contract(), duration: 1 };
  expect(clipSpeed({ ...usual, ...shot })).toBe(speed);
});

/** The last cut of the small film, two seconds long, with another row behind it. */
const timed = (row: BoardRow, { edits = {}, fps = 25, lenient = false } = {}) => {
  const review = smallReview();
  Object.assign(review.selections?.[2] ?? {}, row);
  const source = boardSource(edits, review, fps);
  const entry = filmEntries(source).at(-1);
  return entry && shotTiming(source, entry, { lenient });
};

test('a shot that does not tell the rate of its file plays as others of it, before that is read', () => {
  const review = smallReview();
  Object.assign(review.selections?.[0] ?? {}, { file: 'B1.mp4', source_fps: 50 });
  const shot = { duration: 3, path: '/day/B1.mp4', row: { file: 'B1.mp4' }, requestedSpeed: 0.5 };
  // At 25 the file's own rate is known and rules out slow motion; 0 stands for a rate not read
  // yet, so the 50 of the other row from B1.mp4 counts and the wished 0.5 holds.
  const speeds = [25, 0].map((fps) => speedForShot(boardSource({}, review, fps), shot));
  expect(speeds).toEqual([1, 0.5]);
});

const window = (changes: Partial<EditWindow>): BoardRow => ({
  edit_window: { version: 1, start: 5, end: 6.5, candidate_start: 4, candidate_end: 8, ...changes },
});

test('a chosen window slides inside what may be used of it', () => {
  expect(timed(window({}))).toMatchObject({ start: 5, sourceDur: 2 });
  // Two seconds from 5 would end at 7, past the limit of 6.5, so the start moves back to 4.5.
  expect(timed(window({ candidate_end: 6.5 }))).toMatchObject({ start: 4.5, sourceDur: 2 });
  // Only 1.8 seconds may be used for a cut of two: strict timing throws, lenient timing gives the
  // window's own 5 to 6.5.
  const short = window({ candidate_start: 4.8, candidate_end: 6.6 });
  expect(() => timed(short)).toThrow('The selected moment is too short for this cut.');
  expect(timed(short, { lenient: true })).toMatchObject({ start: 5, sourceDur: 1.5 });
  expect(() => timed(window({ end: 5 }))).toThrow('Invalid selected shot timing');
});

test('a clip from Storage plays the range that was made for such a cut', () => {
  const range = { kind: 'full' as const, duration: 2, speed: 1, start: 6, end: 8 };
  const clip = { file: '/day/B1.mp4', name: 'B1.mp4', start_in_file: 5, duration: 4 };
  const start = (...storage_ranges: (typeof range)[]) =>
    timed({ start: 5, storageClip: { ...clip, storage_ranges } })?.start;
  // The range at half speed comes first but is passed over, because this cut plays at speed 1.
  expect(start({ ...range, speed: 0.5 }, range)).toBe(6);
  // This range spans 2.04 seconds instead of two, so it is not used and the cut starts where the
  // row does.
  expect(start({ ...range, end: 8.04 })).toBe(5);
});

// Expected are start and seconds of source. At 60 frames the long cut runs at 0.5 and needs only
// two seconds. At 25 it needs four: in a file of 12 seconds it can start no later than 8, and in
// one of 3 seconds the start stops at 0.
test.each([
  ['its moment lies in the middle', 12, 60, {}, [2, 2]],
  ['its file ends soon', 12, 25, { start: 9.5 }, [8, 4]],
  ['its file is shorter than its cut', 3, 25, { start: 1 }, [0, 4]],
  ['nobody knows where its file ends', undefined, 25, { start: 9.5 }, [9.5, 4]],
])('a cut of four seconds moves to its end: %s', (_case, duration, fps, row, expected) => {
  const review = smallReview();
  Object.assign(review.selections?.[2] ?? {}, { start: 2, ...row });
  Object.assign(review.song_contract?.slots[2] ?? {}, { end: 6 });
  const source = boardSource({}, { ...review, song_contract: undefined }, fps);
  const files = [...source.files].map(([name, file]) => [name, { ...file, duration }] as const);
  // The lengthened slots reach the film through its edits, as the review's contract was taken
  // away.
  const film = {
    ...source,
    files: new Map(files),
    edits: { roundSlots: review.song_contract?.slots },
  };
  const entry = filmEntries(film).at(-1);
  const { start, sourceDur } = shotTiming(film, entry as FilmEntry);
  expect([start, sourceDur]).toEqual(expected);
});

test('a speed set by hand begins where the moment begins', () => {
  const key = shotSettingsKey({ name: 'B1.mp4' }, { start: 3 }) ?? '';
  expect(key).toBe('["B1.mp4","3.000"]');
  const edits: BoardEdits = { shotSpeeds: { [key]: 0.5 } };
  // Two seconds at half speed use one second of source; the minimum of two for slow motion does
  // not apply to a speed set by hand.
  const slow = { start: 3, sourceDur: 1, speed: 0.5, isManual: true };
  expect(timed({}, { edits, fps: 50 })).toEqual(slow);
  // At 25 frames the wish is not granted, so the shot does not count as set by hand.
  expect(timed({}, { edits })).toMatchObject({ speed: 1, sourceDur: 2, isManual: false });
  // 0.3 is no speed on offer and is ignored like a missing one.
  expect(timed({}, { edits: { shotSpeeds: { [key]: 0.3 } }, fps: 50 })?.speed).toBe(1);
});
