import { median } from './consensus.ts';
import { alignmentScore, summitOf } from './correlation.ts';
import { driftLine, type OffsetPoint, spanOf } from './drift-line.ts';
import { ENVELOPE_RATE } from './envelope.ts';
import { risesOf } from './normalize.ts';
import type { SyncReference } from './sync-reference.ts';

/** Time t of a recording is time `offset` + (1 + `drift`) x t of the reference. */
export interface Clock {
  offset: number;
  drift: number;
}

const SAME_PLACE = 0.1;
/** More than the clocks of cameras and recorders differ. */
const USUAL_DRIFT = 0.0003;
const MOST_DRIFT = 0.001;
const LEAST_SPAN = 20;
const LOWEST_SCORE = 0.3;

/** How far from the offset of the whole a part's may lie. */
export const offsetTolerance = (seconds: number): number => SAME_PLACE + USUAL_DRIFT * seconds;

interface Stretch {
  /** Values of the recording that the reference covers. */
  from: number;
  to: number;
  offset: number;
}

/** The offset that each part of the recording tells, looked for near that of the whole. */
const listenAlong = (
  probe: Float64Array,
  reference: Float64Array,
  { from, to, offset }: Stretch,
): OffsetPoint[] => {
  const seconds = (to - from) / ENVELOPE_RATE;
  const length = Math.round(ENVELOPE_RATE * Math.min(seconds, 45, Math.max(8, seconds / 12)));
  const reach = Math.ceil(ENVELOPE_RATE * offsetTolerance(seconds));
  const lags = Array.from({ length: 2 * reach + 1 }, (_, index) => index - reach);
  const points: OffsetPoint[] = [];
  for (let start = from; start + length <= to; start += length) {
    const window = probe.subarray(start, start + length);
    const first = Math.round(offset * ENVELOPE_RATE) + start;
    const scores = lags.map((lag) =>
      alignmentScore(window, reference, (first + lag) / ENVELOPE_RATE),
    );
    const best = scores.indexOf(Math.max(...scores));
    if (best === 0 || best === scores.length - 1 || (scores[best] ?? 0) < LOWEST_SCORE) continue;
    const found = (first + (lags[best] ?? 0) + summitOf(scores, best)) / ENVELOPE_RATE;
    // A part tells the offset in its middle.
    const middle = (start + length / 2) / ENVELOPE_RATE;
    points.push({ start: middle, offset: found - start / ENVELOPE_RATE });
  }
  return points;
};

/** Parts that echoes or other voices misled lie off the line of the others. */
const withoutStrays = (points: OffsetPoint[]): OffsetPoint[] => {
  const { offset, drift } = driftLine(points);
  const missOf = (point: OffsetPoint) => Math.abs(offset + drift * point.start - point.offset);
  const most = Math.max(0.005, 2 * median(points.map(missOf)));
  return points.filter((point) => missOf(point) <= most);
};

/** The reference's clock as the whole recording tells it; null when there is too little of it. */
export const fitClock = (
  probe: Float64Array,
  reference: SyncReference,
  stretch: Stretch,
): Clock | null => {
  const points = listenAlong(risesOf(probe), reference.rises, stretch);
  if (points.length === 0) return null;
  if (points.length < 3 || spanOf(points) < LEAST_SPAN)
    return { offset: median(points.map(({ offset }) => offset)), drift: 0 };
  const clock = driftLine(withoutStrays(withoutStrays(points)));
  return Math.abs(clock.drift) <= MOST_DRIFT ? clock : null;
};
