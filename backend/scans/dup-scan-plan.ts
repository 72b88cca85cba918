/** The stretches of a source that the duplicate scan looks at, three stills each. */

export interface ScanRange {
  /** The source is long, and has several ranges. */
  isLong: boolean;
  ts: number;
  /** Seconds. */
  start: number;
  end: number;
  timestamps: number[];
}

const LONG_SECONDS = 20;
const RANGE_SECONDS = 10;

const rangeOf = (start: number, end: number, isLong: boolean): ScanRange => {
  const timestamps = [1 / 6, 1 / 2, 5 / 6].map((part) => start + (end - start) * part);
  return { isLong, ts: start, start, end, timestamps };
};

export const scanRanges = (duration: number): ScanRange[] => {
  if (!Number.isFinite(duration) || duration <= 0) return [];
  if (duration < LONG_SECONDS) return [rangeOf(0, duration, false)];
  return Array.from({ length: Math.ceil(duration / RANGE_SECONDS) }, (_, index) => {
    const start = index * RANGE_SECONDS;
    return rangeOf(start, Math.min(duration, start + RANGE_SECONDS), true);
  });
};
