/** A measured ratio and the goal it must keep. */
export interface Row {
  name: string;
  ratio: number;
  goal: { atMost: number } | { atLeast: number };
  detail: string;
}

export const median = (values: number[]): number => {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
};

/** Milliseconds of one run. */
export const timed = async (act: () => unknown): Promise<number> => {
  const start = performance.now();
  await act();
  return performance.now() - start;
};
