import type { GainEnvelope } from '../../common/films/timeline-slices.ts';
import type { MediaInput } from './media-input.ts';
import { LOST_AFTER_MS, runFFmpeg } from './run-ffmpeg.ts';

/** By how much filters that listen to a sound raise it, from moment to moment. */

/** Enough to hear how loud somebody speaks. */
const RATE = 4000;
const STEP_SECONDS = 0.5;
/** Mean square of samples: below it nobody speaks, and what is raised is noise. */
const SILENCE = 1e-6;
/** What may be missed between two points of an envelope, in dB. */
const MOST_MISSED = 0.5;

export interface MeasuredSound {
  inputs: MediaInput[];
  /** Ends in `label`; the first input's sound if absent. */
  graph?: string;
  label?: string;
}

const decibels = (gain: number): number => 20 * Math.log10(gain);

/** Some editors draw straight lines from gain to gain, others from dB to dB. */
const missedBy = (
  { time, gain }: GainEnvelope[number],
  from: GainEnvelope[number],
  to: GainEnvelope[number],
): number => {
  const share = (time - from.time) / (to.time - from.time);
  const [low, high] = [decibels(from.gain), decibels(to.gain)];
  const lines = [decibels(from.gain + (to.gain - from.gain) * share), low + (high - low) * share];
  return Math.max(...lines.map((line) => Math.abs(decibels(gain) - line)));
};

/** Leaves out points that lie on the way from one to another. */
const withoutNeedless = (points: GainEnvelope): GainEnvelope => {
  const [first, last] = [points[0], points.at(-1)];
  if (!first || !last || points.length < 3) return points;
  const misses = points.slice(1, -1).map((point) => missedBy(point, first, last));
  const most = Math.max(...misses);
  if (most <= MOST_MISSED) return [first, last];
  const bend = misses.indexOf(most) + 1;
  return [
    ...withoutNeedless(points.slice(0, bend + 1)),
    ...withoutNeedless(points.slice(bend)).slice(1),
  ];
};

interface Step {
  /** Seconds: its middle. */
  time: number;
  /** Mean squares. */
  before: number;
  after: number;
}

/** Of samples that lie in pairs: before and after the filters. */
const stepsOf = (pairs: Int16Array): Step[] => {
  const step = RATE * STEP_SECONDS * 2;
  const steps: Step[] = [];
  for (let start = 0; start + step / 2 <= pairs.length; start += step) {
    const end = Math.min(pairs.length, start + step);
    const sums = [0, 0];
    for (let index = start; index < end; index++)
      sums[index % 2] = (sums[index % 2] ?? 0) + ((pairs[index] ?? 0) / 32_768) ** 2;
    const [before, after] = sums.map((sum) => sum / ((end - start) / 2)) as [number, number];
    steps.push({ time: (start + end) / 4 / RATE, before, after });
  }
  return steps;
};

/** A room is never softer than its noise, and its noise never nearly as loud as those who speak. */
const OVER_NOISE = 10;
const UNDER_SPEECH = 1 / 30;

/** Mean square of samples: below it no recording lies. The room that a good recorder hears is louder. */
const NO_SOUND = 1e-9;

/** The softest part of a recording: more of it may hold vows that are whispered in a quiet room. */
const ROOM_SHARE = 0.02;

/** The loudness up to which a recording has nothing but the noise of its room. */
const noiseOf = (steps: Step[]): number => {
  const heard = steps.map(({ before }) => before).filter((before) => before > NO_SOUND);
  const levels = heard.sort((a, b) => a - b);
  const levelAt = (share: number) => levels[Math.floor(share * levels.length)] ?? 0;
  return Math.max(
    SILENCE,
    Math.min(levelAt(ROOM_SHARE) * OVER_NOISE, levelAt(0.95) * UNDER_SPEECH),
  );
};

const liftOf = (steps: Step[], silence: number): GainEnvelope =>
  withoutNeedless(
    steps
      .filter(({ before, after }) => before >= silence && after > 0)
      .map(({ time, before, after }) => ({ time, gain: Math.sqrt(after / before) })),
  );

/** Two channels of 16-bit samples. */
const BYTES_A_SECOND = 4 * RATE;

export interface Measuring {
  signal?: AbortSignal;
  /** Some filters need minutes for an hour: is told the seconds that are measured. */
  onHeard?: (seconds: number) => void;
  /**
   * What tells the lift: 'voices' of a recording whose room is never silent, or 'all', its noise too.
   * If absent, whatever is no silence.
   */
  heeds?: 'voices' | 'all';
}

const quietestOf = (steps: Step[], heeds: Measuring['heeds']): number => {
  if (heeds === 'all') return NO_SOUND;
  return heeds === 'voices' ? noiseOf(steps) : SILENCE;
};

/** Empty for a sound that is silent all along. */
export const measureLift = async (
  { inputs, graph, label = '0:a' }: MeasuredSound,
  filters: string,
  { signal, onHeard, heeds }: Measuring = {},
): Promise<GainEnvelope> => {
  const small = `aresample=${RATE},aformat=sample_fmts=fltp:channel_layouts=mono`;
  const chains = [
    ...(graph ? [graph] : []),
    `[${label}]asplit[as_is][to_filter]`,
    `[as_is]${small}[before]`,
    `[to_filter]${filters},${small}[after]`,
    '[before][after]amerge[pairs]',
  ];
  const heard: Buffer[] = [];
  let size = 0;
  await runFFmpeg({
    inputs,
    output: ['-filter_complex', chains.join(';'), '-map', '[pairs]', '-f', 's16le', '-'],
    onOutput: (chunk) => {
      heard.push(chunk);
      size += chunk.length;
      onHeard?.(size / BYTES_A_SECOND);
    },
    ...{ signal, stallMs: LOST_AFTER_MS },
  });
  const { buffer, byteOffset, length } = Buffer.concat(heard);
  const steps = stepsOf(new Int16Array(buffer, byteOffset, length >> 1));
  return liftOf(steps, quietestOf(steps, heeds));
};
