import type { Song } from '../../../common/films/songs.ts';
import { songUsedLength } from './song-lengths.ts';

/** What choosing, removing and learning about songs does to their list. */

const MOST_SONGS = 2;
/** Two songs overlap for this long, or for half of the first one. */
const USUAL_JOIN = 2;

const songName = (path: string): string =>
  (path.split(/[/\\]/).at(-1) ?? '').replace(/\.[^.]+$/, '');

/** Puts a file at a place: as the first or the second song, in place of what was there. */
export const withSongAt = (songs: Song[], index: number, path: string): Song[] => {
  if (index < 0 || index >= MOST_SONGS) return songs;
  const first = index === 1 ? songs[0] : undefined;
  const length = first ? songUsedLength(first) : 0;
  const join = Math.min(USUAL_JOIN, length / 2);
  const song: Song = {
    path,
    name: songName(path),
    duration: 0,
    trimStart: 0,
    trimEnd: 0,
    startTime: Math.max(0, length - join),
    fadeIn: join,
    fadeOut: 0,
    volume: 1,
    selectionRevision: (songs[index]?.selectionRevision ?? 0) + 1,
  };
  const others = first ? songs.with(0, { ...first, fadeOut: join }) : [...songs];
  others[index] = song;
  return others.filter(Boolean);
};

export const withoutSong = (songs: Song[], index: number): Song[] =>
  songs
    .toSpliced(index, 1)
    .map((song, at) => ({ ...song, fadeOut: 0, ...(at === 0 && { startTime: 0, fadeIn: 0 }) }));

/** A song's length is known only once it was opened. */
export const withDuration = (songs: Song[], path: string, duration: number): Song[] => {
  const isNews = (song: Song) =>
    song.path === path && duration > 0 && Math.abs(song.duration - duration) >= 0.05;
  if (!songs.some(isNews)) return songs;
  return songs.map((song) =>
    isNews(song)
      ? {
          ...song,
          duration,
          trimEnd: song.trimEnd > 0 ? Math.min(duration, song.trimEnd) : duration,
          volume: song.volume ?? 1,
        }
      : song,
  );
};
