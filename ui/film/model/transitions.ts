import type { BeatMap } from '../../../common/films/songs.ts';

/** Where the music turns: boundaries between sections snap there. */
export interface Transition {
  /** Seconds of the film's music. */
  time: number;
  label: string;
}

/** The nearest stop within reach, else the value itself; of two as near the later one. */
export const snapToStops = (
  value: number,
  stops: number[],
  { reach, min = 0, max = Number.POSITIVE_INFINITY }: { reach: number; min?: number; max?: number },
): number => {
  const wanted = Math.min(max, Math.max(min, value));
  let snapped = wanted;
  let nearest = reach;
  for (const stop of stops) {
    const distance = Math.abs(stop - wanted);
    if (!(stop >= min && stop <= max && distance <= nearest)) continue;
    nearest = distance;
    snapped = stop;
  }
  return snapped;
};

/** None lies so close to the music's ends. */
const QUIET_ENDS = 4;
const MOST = 14;

/** Dips in a song's loudness, for music whose segments are not known. */
export const energyTransitions = (energy: number[], length: number): Transition[] => {
  if (energy.length === 0 || !(length > 0)) return [];
  const reach = Math.max(4, Math.round(energy.length / 90));
  const sums = [0];
  for (const level of energy) sums.push((sums.at(-1) as number) + level);
  const smooth = (index: number): number => {
    const from = Math.max(0, index - reach);
    const to = Math.min(energy.length, index + reach + 1);
    return ((sums[to] as number) - (sums[from] as number)) / (to - from);
  };

  const found: Transition[] = [];
  for (let index = reach; index < energy.length - reach; index++) {
    const time = (index / (energy.length - 1)) * length;
    const previous = found.at(-1);
    if (time < QUIET_ENDS || time > length - QUIET_ENDS) continue;
    if (previous && time - previous.time < length / 18) continue;
    const level = smooth(index);
    const before = smooth(index - reach);
    // Silence that goes on is no turn.
    if (before > 0 && level <= 0.82 * before && level <= 0.92 * smooth(index + reach))
      found.push({ time, label: 'Transition' });
    if (found.length === MOST) break;
  }
  return found;
};

/** From the music's analysis; only music without known segments is judged by its loudness. */
export const musicTransitions = (
  segments: BeatMap['segments'] | undefined,
  energy: number[],
  length: number,
): Transition[] => {
  if (!segments?.length) return energyTransitions(energy, length);
  return segments
    .map(({ start, label }) => ({ time: start, label }))
    .filter(({ time }) => time > 1 && time < length - 0.5);
};
