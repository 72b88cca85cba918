import type { Song } from '../../../common/films/songs.ts';
import { finite, songTrimEnd } from '../../media/playing/model/song-lengths.ts';

/** How loud a song is where: from its waveform, pairs of each point's maximum and minimum. */

/** Which of the points drawn for a whole song belong to its used part: `to` is the first after it. */
export const usedPoints = (song: Song, points: number): { from: number; to: number } => {
  if (!(song.duration > 0)) return { from: 0, to: points };
  const from = Math.floor((Math.max(0, finite(song.trimStart)) / song.duration) * points);
  const to = Math.ceil((songTrimEnd(song) / song.duration) * points);
  return { from, to: Math.min(points, Math.max(from + 1, to)) };
};

/** So many levels tell a whole song's course. */
export const ENERGY_LEVELS = 2400;

const levelAt = (pairs: Float32Array, point: number): number =>
  Math.max(Math.abs(pairs[2 * point] as number), Math.abs(pairs[2 * point + 1] as number));

/** The loudest level of each equal stretch. */
export const songEnergy = (
  pairs: Float32Array,
  { from, to }: { from: number; to: number },
): number[] => {
  const levels = Math.min(ENERGY_LEVELS, to - from);
  const pointOf = (level: number): number => from + (level / levels) * (to - from);
  return Array.from({ length: levels }, (_, level) => {
    const end = Math.ceil(pointOf(level + 1));
    let loudest = 0;
    for (let point = Math.floor(pointOf(level)); point < end; point++)
      loudest = Math.max(loudest, levelAt(pairs, point));
    return loudest;
  });
};

const SILENCE = 0.001;
/** Shorter sounds are clicks. */
const SHORTEST_SOUND = 0.04;

export interface AudibleRange {
  start: number;
  end: number;
}

/** From the first sound to the last one, in the song's own seconds; null for silence. */
export const audibleRange = (pairs: Float32Array | null, duration: number): AudibleRange | null => {
  const points = (pairs?.length ?? 0) / 2;
  if (!pairs || points === 0 || !(duration > 0)) return null;
  const needed = Math.max(1, Math.ceil((points / duration) * SHORTEST_SOUND));

  /** The point that completes a sound, going from one point towards another. */
  const findSound = (from: number, to: number): number | null => {
    const step = from < to ? 1 : -1;
    let heard = 0;
    for (let point = from; point !== to + step; point += step) {
      heard = levelAt(pairs, point) > SILENCE ? heard + 1 : 0;
      if (heard === needed) return point;
    }
    return null;
  };

  const first = findSound(0, points - 1);
  if (first === null) return null;
  const start = first - needed + 1;
  const last = findSound(points - 1, start) ?? first;
  return { start: (start / points) * duration, end: ((last + needed) / points) * duration };
};
