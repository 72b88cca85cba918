import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { refuse } from '../requests/refusal.ts';
import { middleOf } from '../work/numbers.ts';

/** The places a cut may fall: the film's first frame, every beat, the end of the sound. */
export type CutGrid = {
  /** On whole frames of the film. */
  times: number[];
  /** Whether a bar begins there. */
  bars: boolean[];
  /** Seconds to the next one, before they were moved to whole frames. */
  gaps: number[];
};

/** Beats on either side that tell the pace of a passage. */
const PASSAGE = 4;
/** Beats and downbeats may have been rounded apart on their way here. */
const SAME_BEAT = 0.03;

/** The sound is a moment longer than a picture that ends with it. */
const onFrame = (time: number, index: number, times: number[]): number =>
  (index < times.length - 1 ? Math.round(time * FILM_FPS) : Math.floor(time * FILM_FPS)) / FILM_FPS;

const gapsOf = (times: number[]): number[] =>
  times.slice(1).map((time, index) => time - (times[index] ?? 0));

/**
 * Where one song gives way to the next, a beat of the first may lie just before one of the second,
 * and between two songs there may be none at all.
 */
const evenOut = (times: number[]): number[] => {
  const gaps = gapsOf(times);
  const result = times.slice(0, 1);
  for (const [index, time] of times.slice(1).entries()) {
    const pace = middleOf(gaps.slice(Math.max(0, index - PASSAGE), index + PASSAGE + 1));
    const before = result.at(-1) ?? 0;
    const beats = Math.round((time - before) / pace);
    for (let beat = 1; beat < beats; beat++) result.push(before + ((time - before) * beat) / beats);
    // The film's first frame stays; else the later beat belongs to what is heard from now on.
    if (beats === 0 && result.length === 1) continue;
    if (beats === 0) result.pop();
    result.push(time);
  }
  return result;
};

export const nearestIndex = (
  times: number[],
  time: number,
  from = 0,
  to = times.length - 1,
): number => {
  let nearest = from;
  for (let index = from; index <= to; index++)
    if (Math.abs((times[index] ?? 0) - time) < Math.abs((times[nearest] ?? 0) - time))
      nearest = index;
  return nearest;
};

type Pulse = { beats: number[]; downbeats: number[]; bpm: number };

export const layCutGrid = ({ beats, downbeats, bpm }: Pulse, soundEnd: number): CutGrid => {
  if (beats.length < 2 && bpm <= 0) refuse(422, 'This song has no beats to cut to.');
  const pulse =
    beats.length >= 2
      ? beats
      : Array.from({ length: Math.ceil((soundEnd * bpm) / 60) }, (_, beat) => (beat * 60) / bpm);
  const times = evenOut([0, ...pulse.filter((time) => time > 0 && time < soundEnd), soundEnd]);
  const bars = times.map(() => false);
  for (const downbeat of downbeats) {
    const index = nearestIndex(times, downbeat);
    if (Math.abs((times[index] ?? 0) - downbeat) < SAME_BEAT) bars[index] = true;
  }
  return { times: times.map(onFrame), bars, gaps: gapsOf(times) };
};

/** The bar nearest to a time when it is at most half a bar away, else the nearest beat. */
export const nearestCut = (
  { times, bars }: CutGrid,
  time: number,
  from: number,
  to: number,
): number => {
  const beat = nearestIndex(times, time, from, to);
  const near = [0, 1, -1, 2, -2].map((shift) => beat + shift);
  return near.find((index) => index >= from && index <= to && bars[index]) ?? beat;
};
