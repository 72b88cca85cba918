/*
 * Follows the film's clock from its length and beats, through sections and slots, to the entries
 * that the preview plays. The first tests give each step bare numbers, so that rounding and
 * tolerances show in the results. The last one joins the steps as the board does: entries and
 * sections are made first, then laid into slots.
 */
import { expect, test } from 'vitest';
import type { Song } from '../../../common/films/songs.ts';
import { boardSource, smallReview } from '../../../tests/support/board.ts';
import { filmEntries } from './film-entries.ts';
import { previewEntries } from './preview-entries.ts';
import { boardBeatGrid, filmLength } from './story-clock.ts';
import { storySections } from './story-sections.ts';
import { planSection, type StorySlot, storySlots } from './story-slots.ts';

/**
 * 90 less 20 leaves 70 audible seconds, the music length in the cases below.
 */
const song = { duration: 180, trimStart: 20, trimEnd: 90 } as Song;
const sectionsTo = (end: number) => [{ id: 'party', start: 0, end }];

test('the film is as long as its ending says, else as its music and sections allow', () => {
  expect(filmLength(smallReview(), sectionsTo(60), [song])).toBe(4);
  expect(filmLength(null, sectionsTo(60), [song])).toBe(60);
  // Sections of 80 seconds are cut to the 70 of the music. When one of the two is missing, the
  // other decides alone.
  expect(filmLength(null, sectionsTo(80), [song])).toBe(70);
  expect(filmLength(null, [], [song])).toBe(70);
  expect(filmLength(null, [], [])).toBe(0);
});

test('beats come from the music, from its bars, or from its pace', () => {
  // Less the trim of 10, the beat at 9.99 is just inside the tolerance of 0.02 before the start,
  // and the one at 25 falls at 15, past the end.
  const beats = [{ time: 10 }, { timestamp: 9.99 }, { start: 12 }, 25];
  expect(boardBeatGrid({ beats }, 4, 10)).toEqual([9.99 - 10, 0, 2]);
  // At 120 a minute a beat takes half a second: 20 steps in 10 seconds, and one more beat for the
  // end itself.
  expect(boardBeatGrid({ bpm: 120 }, 10, 0)).toHaveLength(21);
  // The bar before the film begins, and the one after it ends, still tell its beats.
  expect(boardBeatGrid({ beats: [], downbeats: [-1.95, 2.05] }, 4, 0)).toEqual([
    0, 1.05, 2.05, 3.05,
  ]);
  // A single bar gives no distance to divide, and there is no pace to fall back on.
  expect(boardBeatGrid({ downbeats: [3] }, 10, 0)).toEqual([]);
});

test('boundaries go to the beat that is near enough, the earlier of two', () => {
  // `a` has no end and runs to the length of 12. `late` starts right at that length, so it is
  // dropped and only one start is returned.
  const starts = (start: number, step: number) =>
    storySections(
      [
        { id: 'a', start },
        { id: 'late', start: 12 },
      ],
      12,
      [0, 1, 2, 3].map((beat) => beat * step),
    ).map((section) => section.start);
  expect(starts(2.9, 2)).toEqual([2]);
  expect(starts(3, 2)).toEqual([2]);
  // The nearest beat is 3, which is 1.3 seconds away and over the limit of 1.2, so the boundary
  // stays.
  expect(starts(4.3, 3)).toEqual([4.3]);
});

test('music without a cut map is divided by the pattern of the shots', () => {
  const lengths = (...args: Parameters<typeof planSection>) =>
    planSection(...args).map(({ kind, start, end }) => [kind, +(end - start).toFixed(3)]);
  const section = { id: 'a', start: 0, end: 9.6 };
  expect(lengths(section, [], [])).toEqual([
    ['full', 4.8],
    ['half', 2.4],
    ['half', 2.4],
  ]);
  const beats = [0, 1, 2, 3, 4, 5, 6, 7];
  // Seven beats under a repeated `full`: four are taken, three are left, so two and then one
  // follow.
  expect(lengths({ ...section, end: 7 }, ['full'], beats)).toEqual([
    ['full', 4],
    ['half', 2],
    ['quarter', 1],
  ]);
  expect(lengths({ ...section, end: 6 }, ['2_bars'], beats)).toEqual([
    ['full', 4],
    ['half', 2],
  ]);
});

test('the story is shown in whole frames, black where nothing plays', () => {
  const slot = (start: number, end: number): StorySlot => ({
    key: `party:${start}`,
    kind: 'half',
    start,
    end,
    shot: null,
    timing: { start: 7, speed: 0.5, sourceDur: 2, isManual: false },
  });
  // On 24 frames a second the middle slot is shorter than a frame but still gets one. The next
  // slot gives it up, 23 instead of 24, and the whole stays at 120 frames.
  const slots = [slot(2.5, 3.01), slot(3.01, 3.02), slot(3.02, 4)];
  const entries = previewEntries(slots, 5, ({ key }) => `/${key}.mp4`);
  expect(entries.map(({ key, duration }) => [key, Math.round(duration * 24)])).toEqual([
    ['gap:0.0000:2.5000', 60],
    ['party:2.5', 12],
    ['party:3.01', 1],
    ['party:3.02', 23],
    ['gap:4.0000:5.0000', 24],
  ]);
  expect(entries[1]).toMatchObject({
    path: '/party:2.5.mp4',
    sourceStart: 7,
    speed: 0.5,
    sourceDuration: 2,
  });
});

test('what plays on the board is what would be rendered, a missing shot included', () => {
  const source = boardSource({ substitutions: { 1: 101 }, removed: ['A2@1'] });
  const entries = filmEntries(source);
  const sections = storySections(
    source.review?.song_contract?.content_sections as never,
    4,
    [0, 0.9, 1.8, 2.7, 3.6],
  );
  // The slots change at 1 and 2, which are no beats of the list: the cut map decides here. The
  // removed shot leaves its slot in place, without shot or timing.
  expect(
    storySlots(source, entries, sections, [0, 0.9, 1.8, 2.7, 3.6]).map((slot) => [
      slot.key,
      slot.start,
      slot.end,
      slot.shot?.name,
      slot.timing?.start,
    ]),
  ).toEqual([
    ['preparation:0', 0, 1, 'A1@6', 6.5],
    ['preparation:1', 1, 2, undefined, undefined],
    ['outdoor:0', 2, 4, 'B1@3', 3],
  ]);
});
