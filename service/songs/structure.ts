/*
 * Divides a song where its sound changes most and labels each stretch full or calm against the
 * average bar. Downbeats cut the sound into bars, turns are chosen as indices into those bars, and
 * the indices become times at the very end. The segments leave no gaps; without downbeats a single
 * one covers the whole song.
 */
import { mean, rounded } from '../work/numbers.ts';
import { colourOf, type Sound } from './listening.ts';

export type Segment = { start: number; end: number; label: string };

/** Bars on either side that are compared to find where the music turns. */
const REACH = 4;
const FEWEST_BARS = 8;

type Bar = { start: number; colour: number[]; loudness: number };

const meanColour = (bars: Bar[]): number[] =>
  (bars[0]?.colour ?? []).map((_, band) => mean(bars.map(({ colour }) => colour[band] ?? 0)));

const measureBars = (sound: Sound, downbeats: number[]): Bar[] =>
  downbeats.map((start, index) => {
    const { frameRate, frames } = sound;
    const from = Math.min(frames - 1, Math.round(start * frameRate));
    const to = Math.min(frames, Math.round((downbeats[index + 1] ?? sound.duration) * frameRate));
    const colour = colourOf(sound, from, to);
    return { start, colour, loudness: mean(colour) };
  });

/** Where the sound of the bars before differs most from the bars after, a phrase apart or more. */
const findTurns = (bars: Bar[]): number[] => {
  const change = bars.map((_, index) => {
    // Too few bars on one side count as no change, and 0 never passes the threshold below.
    if (index < REACH || index > bars.length - REACH) return 0;
    const before = meanColour(bars.slice(index - REACH, index));
    const after = meanColour(bars.slice(index, index + REACH));
    return Math.hypot(...before.map((value, band) => value - (after[band] ?? 0)));
  });
  const average = mean(change);
  const spread = Math.sqrt(mean(change.map((value) => (value - average) ** 2)));
  const turns: number[] = [];
  const strongest = change
    .map((_, index) => index)
    .sort((a, b) => (change[b] ?? 0) - (change[a] ?? 0));
  for (const index of strongest) {
    // Sorted from the strongest down, the first change that falls short ends the search: an
    // average of 2 and a spread of 1 ask for more than 2.5.
    if ((change[index] ?? 0) <= average + spread / 2) break;
    // The stronger turn wins: one at bar 16 rules out bars 9 to 23.
    if (turns.every((turn) => Math.abs(turn - index) >= FEWEST_BARS)) turns.push(index);
  }
  return turns.sort((a, b) => a - b);
};

export const findSegments = (sound: Sound, downbeats: number[]): Segment[] => {
  const bars = measureBars(sound, downbeats);
  const usual = mean(bars.map(({ loudness }) => loudness));
  // The last index lies past the bars, so the final segment ends with the sound.
  const turns = [0, ...findTurns(bars), bars.length];
  return turns.slice(1).map((end, index) => {
    const start = turns[index] ?? 0;
    const loudness = mean(bars.slice(start, end).map((bar) => bar.loudness));
    return {
      start: index === 0 ? 0 : (bars[start]?.start ?? 0),
      end: bars[end]?.start ?? rounded(sound.duration),
      label: loudness >= usual ? 'full' : 'calm',
    };
  });
};
