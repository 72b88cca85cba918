/** One clock for recordings that ran beside each other. */

/** Time in source a = `offset` + `rate` x time in source b. */
export interface SyncEdge {
  a: number;
  b: number;
  offset: number;
  rate: number;
  /** How alike both were heard. */
  score?: number;
}

/** Time on the common clock = `start` + `scale` x the source's own time. */
export interface SourceClock {
  start: number;
  scale: number;
}

const seenFrom = (a: SourceClock, { offset, rate }: SyncEdge): SourceClock => ({
  start: a.start + a.scale * offset,
  scale: a.scale * rate,
});

const seenBack = (b: SourceClock, { offset, rate }: SyncEdge): SourceClock => {
  const scale = b.scale / rate;
  return { start: b.start - scale * offset, scale };
};

const SAME_TIME = 0.25;
const SAME_SCALE = 0.0005;

/** The first source's clock is the common one; a source that no edge reaches has none. */
export const solveClocks = (count: number, edges: SyncEdge[]): (SourceClock | undefined)[] => {
  const clocks: (SourceClock | undefined)[] = [{ start: 0, scale: 1 }];
  clocks.length = count;
  for (let round = 0; round < count; round++)
    for (const edge of edges) {
      const [a, b] = [clocks[edge.a], clocks[edge.b]];
      if (a && !b) clocks[edge.b] = seenFrom(a, edge);
      if (b && !a) clocks[edge.a] = seenBack(b, edge);
    }
  for (const edge of edges) {
    const [a, b] = [clocks[edge.a], clocks[edge.b]];
    if (!a || !b) continue;
    const told = seenFrom(a, edge);
    if (Math.abs(told.start - b.start) > SAME_TIME || Math.abs(told.scale - b.scale) > SAME_SCALE)
      throw new Error('The recordings contradict each other');
  }
  return clocks;
};
