/** One clock for all recorders and cameras of a ceremony. */

/** Time in source a = `offset` + `rate` x time in source b. */
export interface SyncEdge {
  a: number;
  b: number;
  offset: number;
  rate: number;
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

export interface ClockedSource extends SourceClock {
  file: string;
  duration: number;
}

/** A piece of the joined track; times in seconds. */
export interface RecorderSlice {
  file: string;
  /** From the start of the track. */
  start: number;
  duration: number;
  srcIn: number;
  /** How fast the source plays. */
  rate: number;
}

const ROUNDING = 0.000001;
/** Files that a recorder split without a break seem to lie so far apart, as each has its own place. */
const NO_BREAK = 0.05;

const endOf = ({ start, scale, duration }: ClockedSource): number => start + scale * duration;

/**
 * Lays the recorders end to end, from the first to begin to the last to end; where none ran, a camera
 * is heard.
 */
export const audioPlan = (
  recorders: ClockedSource[],
  cameras: ClockedSource[],
): { slices: RecorderSlice[]; duration: number } => {
  const begin = Math.min(...recorders.map(({ start }) => start));
  const end = Math.max(...recorders.map(endOf));
  const edges = [...recorders, ...cameras].flatMap((source) => [source.start, endOf(source)]);
  const within = edges.map((time) => Math.min(end, Math.max(begin, time)));
  const cuts = [...new Set([begin, end, ...within])].sort((a, b) => a - b);
  const slices: RecorderSlice[] = [];
  let last: ClockedSource | undefined;
  for (const [index, until] of cuts.slice(1).entries()) {
    const from = cuts[index] as number;
    if (until - from < ROUNDING) continue;
    const covers = (one: ClockedSource) =>
      one.start <= from + ROUNDING && endOf(one) >= until - ROUNDING;
    const recorder = recorders.find(covers);
    const isBreak = until - from >= NO_BREAK;
    const source = recorder ?? (isBreak || !last ? cameras.find(covers) : last);
    if (!source) throw new Error('A stretch of the ceremony has no sound');
    const slice = slices.at(-1);
    if (slice && source === last) slice.duration = until - begin - slice.start;
    else {
      const { file, start, scale } = source;
      const srcIn = Math.max(0, (from - start) / scale);
      slices.push({ file, start: from - begin, duration: until - from, srcIn, rate: 1 / scale });
    }
    last = source;
  }
  return { slices, duration: end - begin };
};
