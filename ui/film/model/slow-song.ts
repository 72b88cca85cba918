/*
 * Works out how many seconds four beats of a song take and sets auto_slow on a copy of the
 * contract when at least one song exceeds the limit. Missing and placeholder analyses count as not
 * slow.
 */
import type { SongContract } from '../../../common/films/song-contract.ts';
import type { Song, SongAnalysis } from '../../../common/films/songs.ts';
import { FEWEST_BEATS, readTimes } from './beat-map.ts';

/** Slow songs are cut in slow motion. */

/** A song is slow when its bars are longer than this. */
export const SLOW_SONG_BAR_SECONDS = 2;

const barSeconds = ({ bpm = 0, beats = [] }: SongAnalysis): number => {
  if (bpm > 0) return (60 / bpm) * 4;
  if (beats.length < FEWEST_BEATS) return 0;
  const times = readTimes(beats);
  const steps = times.slice(1).map((time, index) => time - (times[index] as number));
  // Sorted so that the middle step is the median, which a few missed beats hardly shift: 0.5, 0.6
  // and 1.2 s give 4 * 0.6 = 2.4 s.
  steps.sort((a, b) => a - b);
  return 4 * (steps[Math.floor(steps.length / 2)] ?? 0);
};

export const isSlowSong = (
  songs: Song[],
  analyses: Record<string, SongAnalysis>,
  threshold = SLOW_SONG_BAR_SECONDS,
): boolean =>
  songs.some(({ path }) => {
    const analysis = analyses[path];
    return analysis !== undefined && !analysis.placeholder && barSeconds(analysis) > threshold;
  });

export const withAutoSlow = (
  contract: SongContract,
  songs: Song[],
  analyses: Record<string, SongAnalysis>,
): SongContract => ({ ...contract, auto_slow: isSlowSong(songs, analyses) });
