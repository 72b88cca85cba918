import type { GainEnvelope } from '../../../common/films/timeline-slices.ts';

type Point = GainEnvelope[number];

const lineAt = (time: number, from: Point | undefined, to: Point | undefined): number => {
  if (!from || !to) return (from ?? to)?.gain ?? 1;
  return from.gain + ((to.gain - from.gain) * (time - from.time)) / (to.time - from.time);
};

/** The gain as a time is reached, and as it is left: they differ where the level jumps. */
const gainsAt = (points: GainEnvelope, time: number): [reached: number, left: number] => [
  lineAt(
    time,
    points.findLast((point) => point.time < time),
    points.find((point) => point.time >= time),
  ),
  lineAt(
    time,
    points.findLast((point) => point.time <= time),
    points.find((point) => point.time > time),
  ),
];

/** 1 where an envelope tells nothing. */
export const gainAt = (envelope: GainEnvelope, time: number): number => gainsAt(envelope, time)[1];

const inOrder = (envelope: GainEnvelope): GainEnvelope =>
  envelope
    .map(({ time, gain }) => ({ time: Number(time) || 0, gain }))
    .sort((a, b) => a.time - b.time);

/** One level on top of another. A jump of either stays a jump: a song does not fade in for minutes. */
export const mergeGainEnvelopes = (
  first: GainEnvelope | undefined,
  second: GainEnvelope | undefined,
): GainEnvelope | undefined => {
  if (!first?.length) return second;
  if (!second?.length) return first;
  const [a, b] = [inOrder(first), inOrder(second)];
  const times = [...new Set([...a, ...b].map(({ time }) => time))].sort((x, y) => x - y);
  return times.flatMap((time) => {
    const [aReached, aLeft] = gainsAt(a, time);
    const [bReached, bLeft] = gainsAt(b, time);
    const reached = { time, gain: aReached * bReached };
    const left = { time, gain: aLeft * bLeft };
    return reached.gain === left.gain ? [reached] : [reached, left];
  });
};

/** What is left of an envelope once its lane begins so many seconds later. */
export const envelopeFrom = (envelope: GainEnvelope, seconds: number): GainEnvelope => {
  if (envelope.length === 0 || seconds === 0) return envelope;
  const points = inOrder(envelope);
  const later = points.filter(({ time }) => time > seconds);
  return [
    { time: 0, gain: gainsAt(points, seconds)[1] },
    ...later.map(({ time, gain }) => ({ time: time - seconds, gain })),
  ];
};

/** What an envelope tells of one stretch; undefined where it tells nothing. */
export const envelopeBetween = (
  envelope: GainEnvelope,
  start: number,
  end: number,
): GainEnvelope | undefined => {
  if (envelope.length === 0) return undefined;
  const points = inOrder(envelope);
  return [
    { time: 0, gain: gainsAt(points, start)[1] },
    ...points
      .filter(({ time }) => time > start && time < end)
      .map(({ time, gain }) => ({ time: time - start, gain })),
    { time: end - start, gain: gainsAt(points, end)[0] },
  ];
};

interface Keyframe {
  frame: number;
  gain: number;
}

/** Softer than other sounds let hear. */
const INAUDIBLE = 0.01;

/**
 * Some editors go from point to point in decibels: a long fade without any between would be silent for
 * half of its time. Wherever it has halved it gets one, and is heard the same either way.
 */
const halvingsBetween = (from: Keyframe, to: Keyframe): Keyframe[] => {
  const [least = 0, most = 0] = [from.gain, to.gain].sort((a, b) => a - b);
  const frames = new Set<number>();
  for (let gain = most / 2; gain > Math.max(least, INAUDIBLE); gain /= 2) {
    const share = (gain - from.gain) / (to.gain - from.gain);
    frames.add(Math.round(from.frame + share * (to.frame - from.frame)));
  }
  return [...frames]
    .filter((frame) => frame > from.frame && frame < to.frame)
    .sort((a, b) => a - b)
    .map((frame) => {
      const share = (frame - from.frame) / (to.frame - from.frame);
      return { frame, gain: from.gain + share * (to.gain - from.gain) };
    });
};

/**
 * The frames of an envelope's points. Of two keyframes in one frame an editor keeps one: a jump
 * would become a long fade.
 */
export const keyframesOf = (
  envelope: GainEnvelope,
  frameAt: (time: number) => number,
): Keyframe[] => {
  let last: Keyframe | undefined;
  return envelope.flatMap(({ time, gain }) => {
    const from = last;
    last = { frame: Math.max((from?.frame ?? -1) + 1, frameAt(time)), gain };
    return from ? [...halvingsBetween(from, last), last] : [last];
  });
};

/** How far a fade has come, from 0 to 1; without a length it is over at once. */
export const linearRise = (part: number, whole: number): number =>
  whole > 0 ? Math.min(1, Math.max(0, part / whole)) : 1;

/** A fade that two sounds can share without a dip in loudness. */
export const sineRise = (part: number, whole: number): number =>
  Math.sin((linearRise(part, whole) * Math.PI) / 2);

/** Follows a gain that no straight lines tell: measures it at every step, keeps where it bends. */
export const sampleGainEnvelope = (
  duration: number,
  gainOf: (time: number) => number,
  step = 0.2,
): GainEnvelope => {
  const samples: GainEnvelope = [];
  for (let time = 0; time < duration; time += step) samples.push({ time, gain: gainOf(time) });
  samples.push({ time: duration, gain: gainOf(duration) });
  return samples.filter(({ time, gain }, index) => {
    const [before, after] = [samples[index - 1], samples[index + 1]];
    if (!before || !after) return true;
    const share = (time - before.time) / (after.time - before.time);
    return Math.abs(gain - (before.gain + (after.gain - before.gain) * share)) > 1e-8;
  });
};
