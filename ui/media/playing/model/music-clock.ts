import type { Song } from '../../../../common/films/songs.ts';
import { songFilmEnd } from './song-lengths.ts';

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

/** A player may be so many seconds ahead at each step, to be found after a while. */
const SLACK = 0.001;

/**
 * Follows what is heard, and never runs back. Where nothing plays it follows the wall's clock, and so
 * for the last moments of a file: its player says that it is at the end before they are heard.
 */
export const advanceMusicClock = (
  clock: MusicClock,
  songs: Song[],
  heard: (HeardSong | undefined)[],
  now: number,
): MusicClock => {
  const passed = Math.max(0, now - clock.wall) / 1000;
  const song = clock.driver === null ? undefined : songs[clock.driver];
  const player = clock.driver === null ? undefined : heard[clock.driver];
  if (!song || !player || player.ended) return { ...clock, time: clock.time + passed, wall: now };
  if (player.seeking) return { ...clock, wall: now };
  const told = song.startTime + Math.max(0, player.currentTime - song.trimStart);
  const latest = Math.min(songFilmEnd(song), clock.time + passed + SLACK);
  return { ...clock, time: Math.max(clock.time, Math.min(told, latest)), wall: now };
};
