import type { Song } from '../../../common/films/songs.ts';
import { songFilmEnd } from '../model/song-lengths.ts';

/** The film's time while its songs are played. */
export interface MusicClock {
  /** Seconds of the film. */
  time: number;
  /** When it was told last, in milliseconds of the page. */
  wall: number;
  /** The place in the list of the song that is heard; null between the songs. */
  driver: number | null;
}

export type HeardSong = Pick<HTMLAudioElement, 'currentTime' | 'seeking' | 'ended'>;

/** Follows what is heard, and never runs back; where nothing plays, it follows the wall's clock. */
export const advanceMusicClock = (
  clock: MusicClock,
  songs: Song[],
  heard: (HeardSong | undefined)[],
  now: number,
): MusicClock => {
  const song = clock.driver === null ? undefined : songs[clock.driver];
  const player = clock.driver === null ? undefined : heard[clock.driver];
  if (!song || !player) {
    const passed = Math.max(0, now - clock.wall) / 1000;
    return { ...clock, time: clock.time + passed, wall: now };
  }
  if (player.seeking) return { ...clock, wall: now };
  const end = songFilmEnd(song);
  const told = song.startTime + Math.max(0, player.currentTime - song.trimStart);
  const time = Math.max(clock.time, player.ended ? end : Math.min(told, end));
  return { ...clock, time, wall: now };
};
