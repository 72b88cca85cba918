import type { Stretch } from '../../common/sound/heard-first.ts';
import type { SourceClock } from '../../common/sound/source-clocks.ts';

export interface ClockedSource extends SourceClock {
  file: string;
  duration: number;
  /** Where it holds no sound, in its own seconds. */
  silences?: Stretch[];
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

const silencesOf = ({ start, scale, silences = [] }: ClockedSource): Stretch[] =>
  silences.map((silence) => ({
    start: start + scale * silence.start,
    end: start + scale * silence.end,
  }));

/**
 * Lays the recorders end to end, from the first to begin to the last to end; where none recorded, a
 * camera is heard.
 */
export const audioPlan = (
  recorders: ClockedSource[],
  cameras: ClockedSource[],
): { slices: RecorderSlice[]; duration: number } => {
  const begin = Math.min(...recorders.map(({ start }) => start));
  const end = Math.max(...recorders.map(endOf));
  const edges = [...recorders, ...cameras].flatMap((source) => [
    ...[source.start, endOf(source)],
    ...silencesOf(source).flatMap((silence) => [silence.start, silence.end]),
  ]);
  const within = edges.map((time) => Math.min(end, Math.max(begin, time)));
  const cuts = [...new Set([begin, end, ...within])].sort((a, b) => a - b);
  const slices: RecorderSlice[] = [];
  let last: ClockedSource | undefined;
  for (const [index, until] of cuts.slice(1).entries()) {
    const from = cuts[index] as number;
    if (until - from < ROUNDING) continue;
    const isWithin = ({ start, end }: Stretch) =>
      start <= from + ROUNDING && end >= until - ROUNDING;
    const covers = (one: ClockedSource) => isWithin({ start: one.start, end: endOf(one) });
    const isHeard = (one: ClockedSource) => covers(one) && !silencesOf(one).some(isWithin);
    const isBreak = until - from >= NO_BREAK;
    const source =
      recorders.find(isHeard) ??
      (isBreak || !last ? cameras.find(isHeard) : last) ??
      [...recorders, ...cameras].find(covers);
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
