import type { Song } from '../../../common/films/songs.ts';
import {
  MUSIC_TIMELINE_MAX_SECONDS,
  songFilmEnd,
  songTrimEnd,
  songUsedLength,
} from '../../media/playing/model/song-lengths.ts';

/** What choosing, removing, swapping and learning about songs does to their list. */

export const MOST_SONGS = 2;
/** Two songs overlap for this long, or for half of a shorter one. */
const USUAL_JOIN = 2;
/** Whoever reads a file's length may differ by so much. */
const SAME_LENGTH = 0.05;

const songName = (path: string): string =>
  (path.split(/[/\\]/).at(-1) ?? '').replace(/\.[^.]+$/, '');

/** A song of which nothing is known yet. */
export const NEW_SONG: Song = {
  path: '',
  name: '',
  duration: 0,
  trimStart: 0,
  trimEnd: 0,
  startTime: 0,
  fadeIn: 0,
  fadeOut: 0,
};

/** What the film has no room for is cut off. */
const withinFilm = (song: Song): Song => {
  const room = song.trimStart + MUSIC_TIMELINE_MAX_SECONDS - song.startTime;
  return { ...song, trimEnd: Math.min(song.trimEnd, room) };
};

/** The second song comes in while the first one fades; until that one is read, its fade tells for how long. */
const inTurn = (first: Song, second: Song, seconds = USUAL_JOIN): Song[] => {
  const join = first.duration > 0 ? Math.min(seconds, songUsedLength(first) / 2) : seconds;
  const startTime = Math.max(0, songFilmEnd(first) - join);
  return [{ ...first, fadeOut: join }, withinFilm({ ...second, startTime, fadeIn: join })];
};

/** Fades last no longer than what is heard of the song. */
const fitted = (song: Song): Song => {
  const within = withinFilm(song);
  const length = songUsedLength(within);
  const { fadeIn, fadeOut } = within;
  return { ...within, fadeIn: Math.min(fadeIn, length), fadeOut: Math.min(fadeOut, length) };
};

/** For how long both songs sound. */
export const songsOverlap = ([first, second]: Song[]): number =>
  first && second
    ? Math.max(
        0,
        Math.min(songFilmEnd(first), songFilmEnd(second)) -
          Math.max(first.startTime, second.startTime),
      )
    : 0;

/** Puts a file at a place: as the first or the second song, in place of what was there. */
export const withSongAt = (songs: Song[], index: number, path: string): Song[] => {
  if (index < 0 || index >= MOST_SONGS) return songs;
  const song: Song = {
    ...NEW_SONG,
    path,
    name: songName(path),
    volume: 1,
    selectionRevision: (songs[index]?.selectionRevision ?? 0) + 1,
  };
  const [first, second] = songs;
  if (index === 1 && first) return inTurn(first, song);
  if (!first || !second) return [song];
  return [{ ...song, fadeOut: first.duration > 0 ? songsOverlap(songs) : first.fadeOut }, second];
};

export const withoutSong = (songs: Song[], index: number): Song[] =>
  songs
    .toSpliced(index, 1)
    .map((song, at) => ({ ...song, fadeOut: 0, ...(at === 0 && { startTime: 0, fadeIn: 0 }) }));

/** The second song comes in as long before the first one's end as it did, wherever that is now. */
export const afterFirst = (songs: Song[], before: Song[]): Song[] => {
  const [first, second] = songs;
  const [old] = before;
  if (!first || !second || !old || first.duration === old.duration) return songs;
  // It lay where no song was yet.
  if (old.duration === 0) return inTurn(first, second, old.fadeOut);
  const startTime = Math.max(0, second.startTime + songFilmEnd(first) - songFilmEnd(old));
  return [first, fitted({ ...second, startTime })];
};

/** A song's length is known only once it was opened. */
export const withDuration = (songs: Song[], path: string, duration: number): Song[] => {
  const isNews = (song: Song) =>
    song.path === path && duration > 0 && Math.abs(song.duration - duration) >= SAME_LENGTH;
  if (!songs.some(isNews)) return songs;
  const read = songs.map((song) => {
    if (!isNews(song)) return song;
    const trimEnd = Math.min(duration, song.trimEnd > 0 ? song.trimEnd : duration);
    return fitted({ ...song, duration, trimEnd, volume: song.volume ?? 1 });
  });
  return afterFirst(read, songs);
};

/** So much of a song is heard at least. */
const SHORTEST_USE = 0.5;

/** Its file holds another song now: what was set for the old one stays as far as it fits. */
export const withSongRewritten = (
  songs: Song[],
  path: string,
  { file, duration }: Required<Pick<Song, 'file' | 'duration'>>,
): Song[] => {
  const rewritten = songs.map((song) => {
    if (song.path !== path) return song;
    const isCut = songTrimEnd(song) < song.duration - SAME_LENGTH;
    const trimEnd = isCut ? Math.min(song.trimEnd, duration) : duration;
    const trimStart = song.trimStart < trimEnd - SHORTEST_USE ? song.trimStart : 0;
    const selectionRevision = (song.selectionRevision ?? 0) + 1;
    return fitted({ ...song, file, duration, trimStart, trimEnd, selectionRevision });
  });
  return afterFirst(rewritten, songs);
};

export const longestJoin = (songs: Song[]): number => Math.min(...songs.map(songUsedLength));

/** Lays the second song so that both sound for that long, the one fading into the other. */
export const withJoin = (songs: Song[], seconds: number): Song[] => {
  const [first, second] = songs;
  if (!first || !second) return songs;
  const end = songFilmEnd(first);
  // Both songs together may be longer than a film can be.
  const least = end + songUsedLength(second) - MUSIC_TIMELINE_MAX_SECONDS;
  const join = Math.min(longestJoin(songs), Math.max(0, least, seconds));
  return [
    { ...first, fadeOut: join },
    { ...second, startTime: Math.max(0, end - join), fadeIn: join },
  ];
};

export const withSongsSwapped = (songs: Song[]): Song[] => {
  const [first, second] = songs;
  if (!first || !second) return songs;
  return withJoin(
    [{ ...second, startTime: 0 }, first],
    Math.min(USUAL_JOIN, longestJoin(songs) / 2),
  );
};
