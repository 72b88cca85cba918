import type { Song } from '../../../../common/films/songs.ts';

/** Where songs lie in the film; all times in seconds. */

/** The film's music ends by then. */
export const MUSIC_TIMELINE_MAX_SECONDS = 1200;

type Placed = Partial<Pick<Song, 'duration' | 'trimStart' | 'trimEnd' | 'startTime'>>;

export const finite = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : 0;
const positive = (value: unknown): number => Math.max(0, finite(value));

/** Where the used part ends, in the song's own time. */
export const songTrimEnd = ({ duration, trimEnd }: Placed): number =>
  finite(trimEnd) > 0 ? Math.min(positive(duration), finite(trimEnd)) : positive(duration);

export const songUsedLength = (song: Placed): number =>
  Math.max(0, songTrimEnd(song) - positive(song.trimStart));

export const songFilmEnd = (song: Placed): number =>
  positive(song.startTime) + songUsedLength(song);

export const musicLength = (songs: Placed[]): number => Math.max(0, ...songs.map(songFilmEnd));

/** Two lists of songs sound the same exactly when it is equal. */
export const musicSignature = (songs: Partial<Song>[]): string =>
  JSON.stringify(
    songs.map((song) => ({
      path: song.path ?? '',
      duration: finite(song.duration),
      trimStart: finite(song.trimStart),
      trimEnd: songTrimEnd(song),
      startTime: finite(song.startTime),
      fadeIn: finite(song.fadeIn),
      fadeOut: finite(song.fadeOut),
      volume: Number.isFinite(song.volume) ? song.volume : 1,
      revision: finite(song.selectionRevision),
    })),
  );
