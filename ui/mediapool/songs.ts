import type { MadeSong } from '../../common/films/made-film.ts';
import type { MediaPoolFilm } from '../../common/projects/media-pool-project.ts';
import { baseName } from '../shared/base-name.ts';
import { memoLast } from '../shared/memo-last.ts';
import { normalizeTimelineClip, type SongClips } from './model/song-clip.ts';

/** The two songs of a media-pool film; older versions named their members differently. */

export type Track = 1 | 2;

export const TRACKS: Track[] = [1, 2];

export const SONG_MEMBERS = {
  1: {
    path: 'songPath',
    enabled: 'song1Enabled',
    trimStart: 'songTrimStart',
    trimEnd: 'songTrimEnd',
    duration: 'song1Duration',
    startTime: 'song1StartTime',
    fadeIn: 'song1FadeIn',
    fadeOut: 'song1FadeOut',
  },
  2: {
    path: 'song2Path',
    enabled: 'song2Enabled',
    trimStart: 'song2TrimStart',
    trimEnd: 'song2TrimEnd',
    duration: 'song2Duration',
    startTime: 'song2StartTime',
    fadeIn: 'song2FadeIn',
    fadeOut: 'song2FadeOut',
  },
} as const;

/** What the project tells of a song, under one name for both tracks. */
export const songOf = (film: MediaPoolFilm, track: Track) => {
  const members = SONG_MEMBERS[track];
  return {
    path: film[members.path],
    enabled: film[members.enabled],
    trimStart: film[members.trimStart],
    trimEnd: film[members.trimEnd],
    duration: film[members.duration],
    startTime: film[members.startTime],
    fadeIn: film[members.fadeIn],
    fadeOut: film[members.fadeOut],
  };
};

type Song = ReturnType<typeof songOf>;

/** The members of a film that hold these of a song. */
export const songMembers = (track: Track, song: Partial<Song>): Partial<MediaPoolFilm> =>
  Object.fromEntries(
    Object.entries(song)
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => [SONG_MEMBERS[track][name as keyof Song], value]),
  );

export const effectiveSong = (film: MediaPoolFilm, track: Track): string | null => {
  const { path, enabled } = songOf(film, track);
  return enabled ? path : null;
};

/** The songs that the film plays: those on the timeline, or all while none is there. */
export const playedTracks = (film: MediaPoolFilm): Track[] => {
  const chosen = TRACKS.filter((track) => songOf(film, track).path);
  const placed = chosen.filter((track) => effectiveSong(film, track));
  return placed.length > 0 ? placed : chosen;
};

const clipsFrom = memoLast(
  (songs: string): SongClips =>
    (JSON.parse(songs) as Song[]).map((song) =>
      song.enabled ? normalizeTimelineClip(song) : null,
    ),
);

/**
 * The songs as they lie on the timeline, a track each; null where one is empty or off. The same list
 * as long as nothing about them changes.
 */
export const timelineClips = (film: MediaPoolFilm): SongClips =>
  clipsFrom(JSON.stringify(TRACKS.map((track) => songOf(film, track))));

const usedLength = ({ trimStart, trimEnd, duration }: Song): number =>
  (trimEnd ?? duration ?? 0) - trimStart;

/** 0 while its length is unknown. */
export const songEnd = (song: Song): number => {
  const length = usedLength(song);
  return song.path && length > 0 ? song.startTime + length : 0;
};

/** Of the shorter song. */
const MOST_CROSSFADE = 0.9;

/** Cuts a crossfade down to what both songs have room for, once their lengths are known. */
export const withFittingCrossfade = (film: MediaPoolFilm): MediaPoolFilm => {
  if (!effectiveSong(film, 2)) return film;
  const lengths = TRACKS.map((track) => usedLength(songOf(film, track)));
  const longest = Math.min(...lengths) * MOST_CROSSFADE;
  if (longest <= 0) return film;
  return film.crossfadeDuration > longest ? { ...film, crossfadeDuration: longest } : film;
};

/** Of two songs that follow each other: how long both are heard. */
const overlapOf = (film: MediaPoolFilm): number => {
  const lengths = TRACKS.map((track) => usedLength(songOf(film, track)));
  return Math.max(0, Math.min(film.crossfadeDuration, ...lengths));
};

/** 0 while the first song's length is unknown. */
const followingStart = (film: MediaPoolFilm): number => {
  const end = songEnd(songOf(film, 1));
  return end > 0 ? end - overlapOf(film) : 0;
};

const SAME_PLACE = 0.001;

/** Whether the second song lies elsewhere than it does by itself. */
export const areSongsLaid = (film: MediaPoolFilm): boolean => {
  if (!film.songPath || !film.song2Path) return false;
  return Math.abs(film.song2StartTime - followingStart(film)) > SAME_PLACE;
};

/** A second song that nobody moved begins where the first ends, under the crossfade of both. */
export const withSecondSongFollowing = (film: MediaPoolFilm): MediaPoolFilm => {
  if (film.songsPlaced || !film.song2Path) return film;
  const isAlone = !playedTracks(film).includes(1);
  const start = isAlone ? 0 : followingStart(film);
  if (start === film.song2StartTime) return film;
  const overlap = isAlone ? 0 : overlapOf(film);
  return {
    ...film,
    song1FadeOut: Math.max(film.song1FadeOut, overlap),
    song2FadeIn: Math.max(film.song2FadeIn, overlap),
    song2StartTime: start,
  };
};

/** Where the film begins on the timeline: with its first sound. */
export const filmBegin = (film: MediaPoolFilm): number =>
  Math.min(...playedTracks(film).map((track) => songOf(film, track).startTime));

/** The songs as the film plays them. */
export const playedSongs = (film: MediaPoolFilm, begin = filmBegin(film)): MadeSong[] => {
  const songs = playedTracks(film).map((track) => ({ track, ...songOf(film, track) }));
  return songs.map(({ track, path, startTime, trimStart, trimEnd, duration, ...fades }) => ({
    ...{ track, path: path ?? '', name: baseName(path ?? '') },
    ...{ tlStartSec: startTime - begin, inSec: trimStart, outSec: trimEnd ?? duration ?? 0 },
    ...{ fadeInSec: fades.fadeIn, fadeOutSec: fades.fadeOut },
  }));
};

const NO_MUSIC_SECONDS = 210;

/** Seconds of music that the sections share. */
export const totalMusicSeconds = (film: MediaPoolFilm): number => {
  const songs = playedTracks(film).map((track) => songOf(film, track));
  const known = songs.filter(({ duration }) => duration);
  return Math.max(0, ...known.map(songEnd)) || known[0]?.duration || NO_MUSIC_SECONDS;
};
