import type { AudioLane, GainEnvelope } from '../../../common/films/timeline-slices.ts';

/** Editors raise a clip by 12 dB at most: what a soft speaker needs beyond that goes into a file. */
const MOST_ON_CLIP = 10 ** (12 / 20);

const levelsOf = ({ gainDb = 0, gainEnvelope = [] }: AudioLane): GainEnvelope => {
  const points = gainEnvelope.length > 0 ? gainEnvelope : [{ time: 0, gain: 1 }];
  return points.map(({ time, gain }) => ({ time, gain: gain * 10 ** (gainDb / 20) }));
};

/** With a point wherever the level passes the most that a clip takes. */
const withPassings = (points: GainEnvelope): GainEnvelope =>
  points.flatMap((point, index) => {
    const before = points[index - 1];
    if (!before || before.gain > MOST_ON_CLIP === point.gain > MOST_ON_CLIP) return [point];
    const share = (MOST_ON_CLIP - before.gain) / (point.gain - before.gain);
    const time = before.time + share * (point.time - before.time);
    return [{ time, gain: MOST_ON_CLIP }, point];
  });

export interface SharedRaise {
  onClip: GainEnvelope;
  /** Never below 1. */
  inFile: GainEnvelope;
}

/** Null for a lane that its editor can make loud enough. */
export const shareRaise = (lane: AudioLane): SharedRaise | null => {
  const levels = levelsOf(lane);
  if (lane.muted || levels.every(({ gain }) => gain <= MOST_ON_CLIP)) return null;
  const points = withPassings(levels);
  return {
    onClip: points.map(({ time, gain }) => ({ time, gain: Math.min(gain, MOST_ON_CLIP) })),
    inFile: points.map(({ time, gain }) => ({ time, gain: Math.max(1, gain / MOST_ON_CLIP) })),
  };
};

/** Straight lines between the points: a long sum of them would be more than FFmpeg reads. */
const levelAt = (points: GainEnvelope): string => {
  const [from, to] = points;
  if (!from || !to) return (from?.gain ?? 1).toFixed(4);
  if (points.length > 2) {
    const middle = points.length >> 1;
    const [before, after] = [points.slice(0, middle + 1), points.slice(middle)];
    return `if(lt(t,${after[0]?.time.toFixed(3)}),${levelAt(before)},${levelAt(after)})`;
  }
  const length = Math.max(0.001, to.time - from.time);
  const part = `clip((t-${from.time.toFixed(3)})/${length.toFixed(3)},0,1)`;
  return `${from.gain.toFixed(4)}+(${(to.gain - from.gain).toFixed(4)})*${part}`;
};

/** FFmpeg's filter that lets a sound follow an envelope. */
export const followEnvelope = (envelope: GainEnvelope): string =>
  `asetnsamples=480,volume='${levelAt(envelope)}':eval=frame`;
