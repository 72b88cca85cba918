/*
 * Checks where section ends land once a film's songs change. Two songs and four sections serve as
 * the common fixture, and `replace` swaps a song in two stages, file first and length second,
 * because `sectionsForSongs` waits for the length. The cases differ in whether a review exists,
 * whether the sections were only proposed, and whether files or just trims changed.
 */
import { expect, test } from 'vitest';
import type { FlowState } from '../../../common/films/flow.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { Song } from '../../../common/films/songs.ts';
import { withDuration, withoutSong, withSongAt } from './song-list.ts';
import { sectionsForSongs } from './song-sections.ts';

/**
 * Being truthy is enough to count as a finished film; with no slots in it, no cuts are known and
 * sections move by their own times.
 */
const REVIEW: FlowState['review'] = {};

const withSong = (songs: Song[], index: number, seconds: number): Song[] =>
  withDuration(withSongAt(songs, index, `/${index}-${seconds}`), `/${index}-${seconds}`, seconds);

/** Until 60 s the first song, then the second one until 100 s. */
const songs = withSong(withSong([], 0, 62), 1, 40);
const sections: Section[] = [20, 50, 80, 100].map((end, index, ends) => ({
  id: `${index}`,
  start: ends[index - 1] ?? 0,
  end,
}));

const endsOf = (all: Section[]) => all.map(({ end }) => Number(end?.toFixed(3)));

/** As each change is made by hand: a file is chosen, and read a moment later. */
const replace = (
  before: Song[],
  index: number,
  seconds: number,
  review: FlowState['review'] = REVIEW,
) => {
  const film = { songs: before, sections, sectionsProposed: true, review };
  const chosen = withSongAt(before, index, '/new');
  const waiting = sectionsForSongs(chosen, film);
  // The new song still has duration 0, so the very same array must come back, not an equal copy.
  expect(waiting).toBe(sections);
  const read = withDuration(chosen, '/new', seconds);
  // The earlier list now holds the unread song, so the old length is taken from the sections: 100
  // s.
  return endsOf(sectionsForSongs(read, { ...film, songs: chosen }));
};

// Songs overlap by 2 s, so 62 s and 80 s end at 140. The boundary at 80 lay 20 s into a 40 s turn
// and lands at 60 + 20 × 80 / 40 = 100.
test.each<[string, number[], number[]]>([
  ['a longer second song', replace(songs, 1, 80), [20, 50, 100, 140]],
  ['a shorter second song', replace(songs, 1, 10), [20, 50, 65, 70]],
  ['a longer first song', replace(songs, 0, 122), [40, 100, 140, 160]],
  ['a second song where none was', replace(withSong([], 0, 100), 1, 42), [28, 70, 112, 140]],
  ['another only song', replace(withSong([], 0, 100), 0, 50), [10, 25, 40, 50]],
  ['a second song before the first film', replace(songs, 1, 42, null), [25.5, 51, 76.5, 102]],
])('sections of a finished film get %s', (_song, ends, expected) => {
  expect(ends).toEqual(expected);
});

test('a section under the song that stays begins on the same beat of it', () => {
  const slots = [0, 20.5, 49, 81.5].map((start, section) => ({
    ...{ start, end: start + 2, section: `${section}` },
  }));
  const review: FlowState['review'] = { song_contract: { slots, content_sections: [] } };
  // The second song keeps its 40 s and shifts by 60, so its section starts from the real cut: 81.5
  // + 60 = 141.5. Stretched sections ignore the cuts.
  expect(replace(songs, 0, 122, review)).toEqual([40, 100, 141.5, 160]);
  expect(replace(songs, 1, 80, review)).toEqual([20, 50, 100, 140]);
});

test('a finished film that loses a song keeps all its sections', () => {
  const film = { songs, sections, sectionsProposed: false, review: REVIEW };
  expect(endsOf(sectionsForSongs(withoutSong(songs, 1), film))).toEqual([12.4, 31, 49.6, 62]);
});

test('before the first film no section is lost to shorter music', () => {
  const own = { songs, sections, sectionsProposed: false, review: null };
  expect(endsOf(sectionsForSongs(withoutSong(songs, 1), own))).toEqual([12.4, 31, 49.6, 62]);
  const untouched = { ...own, songs: withSong([], 0, 100), sectionsProposed: true };
  const trimmed = (trimEnd: number) => untouched.songs.map((song) => ({ ...song, trimEnd }));
  // The section starting at 80 would fall off at 60 s, so all four are spread evenly; at 90 s it
  // still fits and only its end is cut.
  expect(endsOf(sectionsForSongs(trimmed(60), untouched))).toEqual([15, 30, 45, 60]);
  expect(endsOf(sectionsForSongs(trimmed(90), untouched))).toEqual([20, 50, 80, 90]);
});

test('sections that came with the footage of a movie share the first song, in the order of the day', () => {
  const ofMovie: Section[] = [
    { id: 'outdoor', start: 0, end: 50 },
    { id: 'party' },
    { id: 'ceremony', start: 15, end: 30 },
  ];
  const film = { songs: [], sections: ofMovie, sectionsProposed: true, review: null };
  const laid = sectionsForSongs(withSong([], 0, 60), film);
  expect(laid.map(({ id, start, end }) => `${id} ${start}-${end}`)).toEqual([
    'outdoor 0-20',
    'ceremony 20-40',
    'party 40-60',
  ]);
});
