import type { Song } from '../../../common/films/songs.ts';
import { finite, songUsedLength } from './song-lengths.ts';

const within01 = (value: number): number => Math.min(1, Math.max(0, value));

/** How loud a song sounds at a time of the film, from 0 to 1: its volume and its fades. */
export const songGainAt = (song: Song, filmTime: number): number => {
  const { fadeIn, fadeOut, volume = 1 } = song;
  const length = songUsedLength(song);
  const since = filmTime - Math.max(0, finite(song.startTime));
  const left = length - since;
  if (since < 0 || left <= 0) return 0;
  const rise = fadeIn > 0 && since < fadeIn ? since / fadeIn : 1;
  const fall = fadeOut > 0 && left < fadeOut ? left / fadeOut : 1;
  return within01(within01(volume) * rise * fall);
};
