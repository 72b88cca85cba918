/*
 * Checks undo and redo on the Song page, together with what a change of songs does to the
 * sections. Edits made through `edits` become steps, while changes made straight through `music`,
 * such as a length that became known, join the steps that are there. Film, cut map and music are
 * the real ones; analysis and bed are stubs that do nothing.
 */
import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { Song } from '../../../common/films/songs.ts';
import { createBoardChanges } from '../../board/changes.ts';
import {
  withDuration,
  withoutSong,
  withSongAt,
  withSongRewritten,
} from '../../film/model/song-list.ts';
import { defaultStory } from '../../film/model/story-layout.ts';
import { restoreFilm } from '../../film/record.ts';
import { createCutMap } from '../sections/cut-map.ts';
import { createMusic, createMusicState } from './music.ts';
import { createSongEdits } from './song-edits.ts';

const song: Song = {
  path: '/a.mp3',
  name: 'a',
  duration: 60,
  trimStart: 0,
  trimEnd: 60,
  startTime: 0,
  fadeIn: 0,
  fadeOut: 0,
  volume: 1,
  selectionRevision: 1,
};

/** A film on its Song page; nothing is analysed or mixed. */
const openPage = (songs: Song[]) => {
  // Two sections that meet at 30 s and fill the 60 s of the song above.
  const sections = [
    { id: 'ceremony', label: 'Ceremony', color: '#e5787b', start: 0, end: 30 },
    { id: 'party', label: 'Party', color: '#b788ed', start: 30, end: 60 },
  ];
  const film = createStore(() => restoreFilm({ songs, sections }));
  const analysis = {
    analyse: async () => null,
    cancel: () => {},
    restart: () => {},
    follow: () => () => {},
  };
  const bed = { build: async () => null, drop: () => {}, follow: () => () => {} };
  const cutMap = createCutMap({ film, analysis, bed, changes: createBoardChanges(film) });
  // music.follow is not called, so neither the beat map nor the search for leading silence runs
  // here.
  const music = createMusic({ film, state: createMusicState(), analysis, bed, cutMap });
  const edits = createSongEdits(film, music, cutMap);
  edits.follow();
  // Calls that pass the same gesture object belong to one step; without one, each call stands
  // alone.
  const setVolume = (volume: number, gesture?: object) =>
    edits.change((songs) => songs.map((song) => ({ ...song, volume })), { gesture });
  return { film, music, edits, setVolume, songs: () => film.getState().songs };
};

test('a gesture is one step, each press of a key its own, and what changed nothing is none', () => {
  const { edits, setVolume, songs } = openPage([song]);
  const gesture = {};
  for (const volume of [0.9, 0.7, 0.5]) setVolume(volume, gesture);
  setVolume(0.4);
  setVolume(0.3);
  // The same volume again changes nothing and must not cost an undo.
  setVolume(0.3);
  const heard: unknown[] = [];
  for (let step = 0; step < 4; step++) {
    edits.undo();
    heard.push(songs()[0]?.volume);
  }
  // From 0.3 the steps lead back to 0.4, to the gesture's end at 0.5, and to 1 before the gesture;
  // the fourth undo finds nothing left.
  expect(heard).toEqual([0.4, 0.5, 1, 1]);
  edits.redo();
  expect(songs()[0]?.volume).toBe(0.5);
  // A new edit after an undo discards what could be redone, so the redo below has no effect.
  setVolume(0.8);
  edits.redo();
  expect(songs()[0]?.volume).toBe(0.8);
});

test('sections that a shorter film lost come back with its song', () => {
  const { film, edits } = openPage([song]);
  const { sections } = film.getState();
  // The film now ends at 20 s: the first section is cut from 30 to 20, and the second, which began
  // at 30, is gone.
  edits.change((songs) => songs.map((song) => ({ ...song, trimEnd: 20 })));
  expect(film.getState().sections).toMatchObject([{ id: 'ceremony', start: 0, end: 20 }]);
  edits.undo();
  expect(film.getState().sections).toEqual(sections);
});

// The second song ends the film at 88 s, 2 s less than 60 + 30. Proposed sections are laid out
// anew, here 88 / 5 = 17.6 s each; the user's own keep their bounds, and only the last stretches
// from 60 to 88.
test.each([
  [true, [0, 17.6, 35.2, 52.8, 70.4, 88]],
  [false, [0, 10, 30, 40, 50, 88]],
])('a second song joins sections that Tovix proposed: %s', (areProposed, expected) => {
  const { film, edits, music, songs } = openPage([song]);
  const bounds = [10, 30, 40, 50, 60];
  const sections = defaultStory(60).map((section, index) => {
    return { ...section, start: bounds[index - 1] ?? 0, end: bounds[index] };
  });
  film.setState({ sections, sectionsProposed: areProposed });
  edits.change((list) => withSongAt(list, 1, '/b.mp3'));
  // The new song has no length until now, so the sections get their final bounds in this call and
  // not in the edit before it.
  music.changeSongs(withDuration(songs(), '/b.mp3', 30));
  const laid = film.getState().sections;
  expect([0, ...laid.map(({ end }) => Number(end?.toFixed(3)))]).toEqual(expected);
  // One undo takes back both the song and its length, along with the sections and the mark that
  // they were proposed.
  edits.undo();
  expect(film.getState()).toMatchObject({ sections, sectionsProposed: areProposed });
});

test('a first song that was replaced comes back to its place before the second', () => {
  const both = withDuration(withSongAt([song], 1, '/b.mp3'), '/b.mp3', 30);
  const { film, edits, music, songs } = openPage(both);
  film.setState({ review: {} });
  const { sections } = film.getState();
  // Each replacement gets its length right away, which moves the second song: behind 90 s it
  // starts at 88.
  for (const seconds of [90, 20]) {
    edits.change((list) => withSongAt(list, 0, `/${seconds}.mp3`));
    music.changeSongs(withDuration(songs(), `/${seconds}.mp3`, seconds));
  }
  // Chosen and replaced before anybody could read it.
  edits.change((list) => withSongAt(list, 0, '/unread.mp3'));
  edits.change((list) => withSongAt(list, 0, '/c.mp3'));
  // Of the four replacements, three are undone: /c.mp3, /unread.mp3 and the one of 20 s, which
  // leaves the one of 90 s.
  for (const _step of [1, 2, 3]) edits.undo();
  expect(songs()).toMatchObject([{ duration: 90 }, { startTime: 88 }]);
  edits.undo();
  // The last undo must restore the first song and also the old start of the second, not just swap
  // the file.
  expect(film.getState()).toMatchObject({ songs: both, sections });
  edits.redo();
  expect(songs()).toMatchObject([{ duration: 90 }, { startTime: 88 }]);
});

test('what became known of a song holds in every step', () => {
  const { edits, music, songs } = openPage([]);
  edits.change((songs) => withSongAt(songs, 0, '/a.mp3'));
  edits.change((songs) => songs.map((song) => ({ ...song, volume: 0.5 })));
  edits.change((songs) => withoutSong(songs, 0));
  // Brings the removed song back at volume 0.5; what follows is learnt while this step is the
  // current one.
  edits.undo();
  music.changeSongs(withDuration(songs(), '/a.mp3', 60));
  music.changeSongs(songs().map((song) => ({ ...song, trimStart: 0.3 })));
  const file = { size: 2, mtimeMs: 2 };
  music.changeSongs(withSongRewritten(songs(), '/a.mp3', { file, duration: 50 }));
  // Undoes only the volume, back to 1: the new file, its 50 s and the start at 0.3 must hold in
  // the earlier step as well.
  edits.undo();
  expect(songs()).toMatchObject([
    { file, duration: 50, trimEnd: 50, trimStart: 0.3, volume: 1, selectionRevision: 2 },
  ]);
  // What was learnt adds no steps of its own, so one more undo reaches the empty list.
  edits.undo();
  expect(songs()).toEqual([]);
});
