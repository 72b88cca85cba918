/** One guess of where a recording begins on the other's clock. */
export interface SyncCandidate {
  /** Of the whole recording, of a window at the whole's place, or of a window by itself. */
  kind: 'global' | 'global_support' | 'window';
  /** Seconds into the recording where its window begins. */
  source_start?: number;
  offset: number;
  score: number;
}

export interface Consensus {
  trusted: boolean;
  /** Null unless enough candidates agree. */
  offset: number | null;
  score: number;
  matches: number;
  /** Those that agree. */
  candidates: SyncCandidate[];
}

export const median = (values: number[]): number => {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = sorted.length / 2;
  const upper = sorted[Math.floor(middle)] ?? 0;
  return Number.isInteger(middle) ? ((sorted[middle - 1] ?? 0) + upper) / 2 : upper;
};

const LOWEST_SCORE = 0.08;
const AGREE_WITHIN = 2.5;

/** What decides between groups, in this order. */
const meritsOf = (group: SyncCandidate[]): number[] => {
  const offsets = group.map(({ offset }) => offset);
  const spread = Math.max(...offsets) - Math.min(...offsets);
  return [group.length, median(group.map(({ score }) => score)), -spread];
};

const isBetter = (group: SyncCandidate[], best: SyncCandidate[]): boolean => {
  const [own, others] = [meritsOf(group), meritsOf(best)];
  const deciding = own.findIndex((merit, index) => merit !== others[index]);
  return deciding >= 0 && (own[deciding] as number) > (others[deciding] as number);
};

/** The largest group of candidates that tell the same place. */
export const chooseConsistent = (candidates: SyncCandidate[], minMatches = 2): Consensus => {
  const usable = candidates.filter(
    ({ offset, score }) => Number.isFinite(offset) && score >= LOWEST_SCORE,
  );
  let best: SyncCandidate[] = [];
  for (const { offset } of usable) {
    const group = usable.filter((other) => Math.abs(other.offset - offset) <= AGREE_WITHIN);
    if (isBetter(group, best)) best = group;
  }
  const trusted = best.length >= minMatches;
  return {
    trusted,
    offset: trusted ? median(best.map(({ offset }) => offset)) : null,
    score: median(best.map(({ score }) => score)),
    matches: best.length,
    candidates: best,
  };
};
