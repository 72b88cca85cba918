/** The offset that a window tells, which moves along a recording as both clocks drift apart. */
export interface OffsetPoint {
  /** Seconds into the recording. */
  start: number;
  offset: number;
}

const mean = (values: number[]): number =>
  values.reduce((sum, value) => sum + value, 0) / values.length;

/** The straight line nearest to all points: its drift, and its offset where the recording begins. */
export const driftLine = (points: OffsetPoint[]): { offset: number; drift: number } => {
  const middle = mean(points.map(({ start }) => start));
  const usual = mean(points.map(({ offset }) => offset));
  const drift =
    mean(points.map(({ start, offset }) => (start - middle) * (offset - usual))) /
    mean(points.map(({ start }) => (start - middle) ** 2));
  return { offset: usual - drift * middle, drift };
};

export const spanOf = (points: OffsetPoint[]): number => {
  const starts = points.map(({ start }) => start);
  return Math.max(...starts) - Math.min(...starts);
};
