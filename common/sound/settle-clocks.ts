import { Matrix, solve } from 'ml-matrix';
import type { SourceClock, SyncEdge } from './source-clocks.ts';

export interface ClockOwner {
  /** Seconds of its recording. */
  duration: number;
  isRecorder: boolean;
}

/** Seconds by which two recordings may miss each other. */
const MISS = 0.005;
/** Most files of recorders come from one device; each camera has a clock of its own. */
const RECORDER_DRIFT = 5e-6;
const CAMERA_DRIFT = 5e-5;

/**
 * Evens out what all comparisons tell. Taken one after the other, the errors of short ones would grow
 * with every file that hangs on them.
 */
export const settleClocks = (
  clocks: (SourceClock | undefined)[],
  owners: ClockOwner[],
  edges: SyncEdge[],
): (SourceClock | undefined)[] => {
  const count = clocks.length;
  /** For each source how much later it starts and faster it runs than its clock says so far. */
  const equations: number[][] = [];
  const results: number[] = [];
  const expect = (factors: [unknown: number, factor: number][], result: number, error: number) => {
    const row = Array<number>(2 * count).fill(0);
    for (const [unknown, factor] of factors) row[unknown] = factor / error;
    equations.push(row);
    results.push(result / error);
  };

  for (const [index, { isRecorder }] of owners.entries()) {
    const isCommon = index === 0;
    const drift = isRecorder ? RECORDER_DRIFT : CAMERA_DRIFT;
    const scale = clocks[index]?.scale ?? 1;
    expect([[2 * index + 1, 1]], 1 - scale, isCommon ? 1e-9 : drift);
    // A place that only comparisons tell; and the solver needs a word on each.
    expect([[2 * index, 1]], 0, isCommon ? 1e-6 : 100);
  }
  for (const { a, b, offset, rate } of edges) {
    const [clockA, clockB] = [clocks[a], clocks[b]];
    if (!clockA || !clockB) continue;
    const begin = Math.max(0, -offset / rate);
    const end = Math.min(owners[b]?.duration ?? 0, ((owners[a]?.duration ?? 0) - offset) / rate);
    for (const time of [begin, end]) {
      const timeInA = offset + rate * time;
      const missing = clockB.start + clockB.scale * time - clockA.start - clockA.scale * timeInA;
      expect(
        [
          ...([
            [2 * a, 1],
            [2 * a + 1, timeInA],
          ] as [number, number][]),
          ...([
            [2 * b, -1],
            [2 * b + 1, -time],
          ] as [number, number][]),
        ],
        missing,
        MISS,
      );
    }
  }
  const changes = solve(new Matrix(equations), Matrix.columnVector(results));
  return clocks.map(
    (clock, index) =>
      clock && {
        start: clock.start + changes.get(2 * index, 0),
        scale: clock.scale + changes.get(2 * index + 1, 0),
      },
  );
};
