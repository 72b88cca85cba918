import { mean, middleOf, rounded } from '../work/numbers.ts';
import { colourOf, type Sound } from './listening.ts';

export type Rhythm = { bpm: number; beats: number[]; downbeats: number[] };

const SLOWEST_BPM = 55;
const FASTEST_BPM = 210;
/** Where listeners tap when a song allows two speeds. */
const LIKELIEST_BPM = 120;
const BEATS_IN_BAR = 4;

const at = (values: ArrayLike<number>, index: number): number => values[index] ?? 0;

/** What stands out from its surroundings, whatever the loudness of the passage. */
const accents = (onsets: Float32Array, reach: number): Float32Array => {
  const sums = new Float64Array(onsets.length + 1);
  for (let i = 0; i < onsets.length; i++) sums[i + 1] = at(sums, i) + at(onsets, i);
  const result = onsets.map((value, index) => {
    const from = Math.max(0, index - reach);
    const to = Math.min(onsets.length, index + reach + 1);
    return Math.max(0, value - (at(sums, to) - at(sums, from)) / (to - from));
  });
  const power = Math.sqrt(result.reduce((sum, value) => sum + value * value, 0) / result.length);
  return power > 0 ? result.map((value) => value / power) : result;
};

const likenessAt = (accent: Float32Array, lag: number): number => {
  let sum = 0;
  for (let i = lag; i < accent.length; i++) sum += at(accent, i) * at(accent, i - lag);
  return sum / accent.length;
};

/** Frames from one beat to the next, by how well the song fits itself when moved by as much. */
const findPeriod = (accent: Float32Array, frameRate: number): number => {
  const shortest = Math.floor((60 * frameRate) / FASTEST_BPM);
  const longest = Math.ceil((60 * frameRate) / SLOWEST_BPM);
  const likeness = Float64Array.from({ length: 4 * longest + 2 }, (_, lag) =>
    lag < shortest / 2 ? 0 : likenessAt(accent, lag),
  );
  const near = (lag: number) =>
    Math.max(at(likeness, Math.floor(lag)), at(likeness, Math.ceil(lag)));

  let best = 0;
  let bestScore = 0;
  // Quarter frames: a period is seldom a whole number of frames, its multiples tell the rest.
  for (let lag = shortest; lag <= longest; lag += 0.25) {
    const octaves = Math.log2((60 * frameRate) / lag / LIKELIEST_BPM);
    const fit = 2 * near(lag) + near(2 * lag) + near(4 * lag);
    const score = fit * Math.exp(-0.5 * octaves ** 2);
    if (score > bestScore) [best, bestScore] = [lag, score];
  }
  return best;
};

/** The chain of beats that meets the most accents while keeping near the period. */
const followBeats = (accent: Float32Array, period: number): number[] => {
  const scores = new Float64Array(accent.length);
  const previous = new Int32Array(accent.length).fill(-1);
  const nearest = Math.round(period / 2);
  const farthest = Math.round(period * 2);
  const penalties = Float64Array.from(
    { length: farthest + 1 },
    (_, gap) => -100 * Math.log(Math.max(gap, 1) / period) ** 2,
  );
  for (let i = 0; i < accent.length; i++) {
    let best = 0;
    for (let gap = nearest; gap <= farthest && gap <= i; gap++) {
      const score = at(scores, i - gap) + at(penalties, gap);
      if (score > best) {
        best = score;
        previous[i] = i - gap;
      }
    }
    scores[i] = at(accent, i) + best;
  }

  let last = accent.length - 1;
  for (let i = Math.max(0, accent.length - Math.round(period)); i < accent.length; i++)
    if (at(scores, i) > at(scores, last)) last = i;
  const beats: number[] = [];
  for (let i = last; i >= 0; i = previous[i] as number) beats.push(i);
  return beats.reverse();
};

/**
 * How hard the song is struck at a frame. Unlike the onsets it weighs a soft sound in many bands,
 * such as a cymbal, lighter than a drum.
 */
const blowAt = ({ bands, bandCount, frames }: Sound, frame: number): number => {
  let strongest = 0;
  for (let now = Math.max(1, frame - 2); now <= frame + 2 && now < frames; now++) {
    let rise = 0;
    for (let band = now * bandCount; band < (now + 1) * bandCount; band++)
      rise += Math.max(0, Math.expm1(at(bands, band)) - Math.expm1(at(bands, band - bandCount)));
    strongest = Math.max(strongest, rise);
  }
  return Math.sqrt(strongest);
};

/** Between beats nearly as strong as these there are more beats; far weaker ones are none. */
const ALSO_BEATS = 0.55;
const NO_BEATS = 0.25;

/** Half and double time fit a song as well as its own: the blows tell which of them is meant. */
const settleOctave = (
  sound: Sound,
  period: number,
  follow: (period: number) => number[],
): number[] => {
  const { frameRate } = sound;
  const beats = follow(period);
  const blows = (frames: number[]) => mean(frames.map((frame) => blowAt(sound, frame)));
  const halfWay = beats.slice(1).map((beat, i) => Math.round((beat + at(beats, i)) / 2));
  if (period / 2 >= (60 * frameRate) / FASTEST_BPM && blows(halfWay) > ALSO_BEATS * blows(beats))
    return follow(period / 2);
  const [one = 0, other = 0] = [0, 1]
    .map((phase) => blows(beats.filter((_, i) => i % 2 === phase)))
    .sort((a, b) => a - b);
  if (period * 2 <= (60 * frameRate) / SLOWEST_BPM && one < NO_BEATS * other)
    return follow(period * 2);
  return beats;
};

/** Beats a player keeps the same pace for. */
const STEADY = 8;

/** Takes out the error of single beats, which are heard to a frame; a song may still change pace. */
const steady = (beats: number[]): number[] =>
  beats.map((_, i) => {
    const from = Math.max(0, Math.min(i - STEADY, beats.length - 1 - 2 * STEADY));
    const near = beats.slice(from, from + 2 * STEADY + 1);
    const span = Math.min(STEADY, near.length - 1);
    const pace = middleOf(near.slice(span).map((beat, j) => (beat - at(near, j)) / span));
    return middleOf(near.map((beat, j) => beat + (i - from - j) * pace));
  });

/** Seconds between beats over the whole song: single gaps are only as exact as a frame. */
const meanGap = (beats: number[]): number => {
  const gaps = beats.slice(1).map((beat, i) => beat - at(beats, i));
  const usual = middleOf(gaps);
  return mean(gaps.filter((gap) => Math.abs(gap - usual) < usual * 0.15));
};

/** Which beat of four begins the bar: where the bass enters and the harmony moves. */
const findFirstDownbeat = (sound: Sound, beats: number[]): number => {
  const { frameRate } = sound;
  const frameOf = (time: number) =>
    Math.max(0, Math.min(sound.frames, Math.round(time * frameRate)));
  const colours = beats.map((beat, index) => {
    const from = frameOf(beat);
    const to = Math.max(from + 1, frameOf(beats[index + 1] ?? sound.duration));
    return colourOf(sound, from, to);
  });
  const moves = colours.map((colour, index) =>
    colour.reduce(
      (sum, value, band) => sum + Math.abs(value - (colours[index - 1]?.[band] ?? value)),
      0,
    ),
  );
  const bass = beats.map((beat) => {
    const frame = frameOf(beat);
    return Math.max(...[-2, -1, 0, 1, 2].map((shift) => at(sound.bassOnsets, frame + shift)));
  });
  const share = (values: number[], phase: number) => {
    const total = values.reduce((sum, value) => sum + value, 0) || 1;
    return (
      values.filter((_, i) => i % BEATS_IN_BAR === phase).reduce((sum, v) => sum + v, 0) / total
    );
  };
  const scores = Array.from(
    { length: BEATS_IN_BAR },
    (_, phase) => share(bass, phase) + share(moves, phase),
  );
  return scores.indexOf(Math.max(...scores));
};

export const findRhythm = (sound: Sound): Rhythm | undefined => {
  const { frameRate, duration } = sound;
  const accent = accents(sound.onsets, Math.round(frameRate / 2));
  const period = findPeriod(accent, frameRate);
  if (period === 0) return undefined;
  const found = settleOctave(sound, period, (length) => followBeats(accent, length));
  if (found.length < 4) return undefined;
  // A sound is heard to rise one frame before the frame that is centred on it.
  const tracked = steady(found.map((frame) => (frame + 1) / frameRate));

  // Quiet beginnings and endings keep the pulse of what they lead to or come from.
  const gap = meanGap(tracked);
  const beats = [...tracked];
  while (at(beats, 0) - gap > -gap / 8) beats.unshift(Math.max(0, at(beats, 0) - gap));
  while (at(beats, beats.length - 1) + gap < duration - gap / 8)
    beats.push(at(beats, beats.length - 1) + gap);

  const measured = 60 / gap;
  const whole = Math.round(measured);
  const first = findFirstDownbeat(sound, beats);
  return {
    // Songs are made to a whole tempo; what is this near to one is the error of measuring.
    bpm: Math.abs(measured - whole) < 0.3 ? whole : Math.round(measured * 100) / 100,
    beats: beats.map(rounded),
    downbeats: beats.filter((_, i) => i % BEATS_IN_BAR === first).map(rounded),
  };
};
