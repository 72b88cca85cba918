/*
 * Checks the arithmetic of songs on the timeline: filling in missing values, the span shown, the
 * limits of each drag, and the ruler and clock labels. Most cases vary one song by a few fields,
 * so the expected numbers follow from its trims and start.
 */
import { expect, test } from 'vitest';
import {
  type ClipPart,
  dragClip,
  moveTogether,
  normalizeTimelineClip,
  type SongTimelineClip,
  timelineSpan,
} from './song-clip.ts';
import { contentWidth, fittingZoom, formatTimelineClockTenths, rulerOf } from './timeline-scale.ts';

/**
 * Heard for 180 of its 200 seconds, from 30 to 210 on the timeline; half of that length, 90, is
 * the longest fade.
 */
const song: SongTimelineClip = {
  ...{ path: '/a.mp3', duration: 200, startTime: 30, trimStart: 0, trimEnd: 180 },
  ...{ fadeIn: 2, fadeOut: 4 },
};

// An end of 0 is kept as the duration but not as the trim end, which then rises to the minimum of
// 0.5. The minimum length also wins over the file's end: 79.9 + 0.5 gives 80.4 in a song of 80.
test.each([
  ['of unknown length', {}, { duration: 60, trimEnd: 60 }],
  ['with its trims alone', { trimStart: 5, trimEnd: 90 }, { duration: 90, trimEnd: 90 }],
  ['whose end is 0', { trimEnd: 0 }, { duration: 0, trimEnd: 0.5 }],
  ['trimmed past its end', { duration: 80, trimStart: 79.9 }, { trimStart: 79.9, trimEnd: 80.4 }],
])('a song %s lies on the timeline', (_what, told, clip) => {
  expect(normalizeTimelineClip({ path: '/a.mp3', ...told })).toMatchObject(clip);
});

test('the timeline shows a quarter of an hour, and a minute behind its songs', () => {
  expect(normalizeTimelineClip({ duration: 9 })).toBeNull();
  expect(timelineSpan([null, null])).toBe(900);
  // The later song ends at 690 + 180 = 870, and the tail of 60 makes 930.
  expect(timelineSpan([song, { ...song, startTime: 690 }])).toBe(930);
});

// The body stops at 900 - 180 = 720. Trimming the start moves startTime along, so the sound stays
// in place: with 2 + 3 - 8 = -3 it is held at 0. A fade-out grows when dragged to the left, so -3
// turns 4 into 7.
test.each<[ClipPart, number, Partial<SongTimelineClip>, Partial<SongTimelineClip>]>([
  ['body', -50, {}, { startTime: 0 }],
  ['body', 999, {}, { startTime: 720 }],
  ['trim-start', 5, {}, { trimStart: 5, startTime: 35 }],
  ['trim-start', -5, {}, { trimStart: 0, startTime: 30 }],
  ['trim-start', -5, { trimStart: 8, startTime: 2 }, { trimStart: 3, startTime: 0 }],
  ['trim-start', 500, {}, { trimStart: 179.5 }],
  ['trim-end', 50, {}, { trimEnd: 200 }],
  ['trim-end', -500, { trimStart: 9 }, { trimEnd: 9.5 }],
  ['fade-in', 500, {}, { fadeIn: 90 }],
  ['fade-out', -3, {}, { fadeOut: 7 }],
  ['fade-out', 9, {}, { fadeOut: 0 }],
])('dragging the %s by %s s stays within the song', (part, by, before, after) => {
  expect(dragClip({ ...song, ...before }, part, { by, span: 900 })).toMatchObject(after);
});

test('songs that are moved together keep their distance', () => {
  const songs = [song, { ...song, startTime: 700 }];
  const startsAfter = (by: number) =>
    moveTogether(songs, { by, span: 900 }).map(({ startTime }) => startTime);
  // The first song has only 30 seconds before it, so both move back by 30.
  expect(startsAfter(-99)).toEqual([0, 670]);
  // The second song ends at 880, which leaves 20 for both.
  expect(startsAfter(99)).toEqual([50, 720]);
});

test('the ruler has room for its labels', () => {
  const width = contentWidth(900, fittingZoom(900, 720));
  const { labels, minor } = rulerOf(900, width);
  expect(labels.slice(0, 2).concat(labels.at(-1) ?? 0)).toEqual([0, 60, 900]);
  // The minor marks jump from 48 to 72 because 60 already carries a label.
  expect(minor.slice(0, 5)).toEqual([12, 24, 36, 48, 72]);
});

// Rounding has to carry into the minutes: 59.97 becomes 1:00.0, not 0:60.0.
test.each([
  [65.25, '1:05.3'],
  [59.97, '1:00.0'],
  [null, '0:00.0'],
])('%s s are written %s', (seconds, text) => {
  expect(formatTimelineClockTenths(seconds)).toBe(text);
});
