import type { Song } from '../../../../common/films/songs.ts';
import { finite, songFilmEnd, songUsedLength } from './song-lengths.ts';

const within = (value: number, most: number): number => Math.min(most, Math.max(0, value));

/** Seconds that a song really fades, here as in the film's music: half of it at most. */
export const songFades = (song: Song): Pick<Song, 'fadeIn' | 'fadeOut'> => {
  const most = songUsedLength(song) / 2;
  return { fadeIn: within(finite(song.fadeIn), most), fadeOut: within(finite(song.fadeOut), most) };
};

/** How loud a song sounds at a time of the film, from 0 to 1: its volume and its fades. */
export const songGainAt = (song: Song, filmTime: number): number => {
  const { fadeIn, fadeOut } = songFades(song);
  const length = songUsedLength(song);
  const since = filmTime - Math.max(0, finite(song.startTime));
  const left = length - since;
  if (since < 0 || left <= 0) return 0;
  const rise = since < fadeIn ? since / fadeIn : 1;
  const fall = left < fadeOut ? left / fadeOut : 1;
  return within(song.volume ?? 1, 1) * rise * fall;
};

/** The film's times between which a song's gain runs straight: its start, its fades' ends, its end. */
export const songGainBends = (song: Song): [number, number, number, number] => {
  const { fadeIn, fadeOut } = songFades(song);
  const end = songFilmEnd(song);
  const start = end - songUsedLength(song);
  return [start, start + fadeIn, end - fadeOut, end];
};
