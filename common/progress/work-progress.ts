/** One honest figure for work of many passes: each counts by the seconds of media it handles. */

export interface WorkDetail {
  stage?: string;
  [counter: string]: unknown;
}

export interface WorkReport extends WorkDetail {
  /** 0 to 1; never falls. */
  fraction: number;
}

export type ReportWork = (report: WorkReport) => void;

export type UpdateWork = (pass: string, fraction: number, detail?: WorkDetail) => void;

const weightOf = (weight: number): number => (Number.isFinite(weight) && weight > 0 ? weight : 0);

/** Passes are declared before the work begins; updates of any other pass change nothing. */
export const createWorkProgress = (
  weights: Record<string, number>,
  report?: ReportWork,
): UpdateWork => {
  const passes = new Map(
    Object.entries(weights).map(([pass, weight]) => [pass, { weight: weightOf(weight), done: 0 }]),
  );
  let total = 0;
  for (const { weight } of passes.values()) total += weight;

  return (key, fraction, detail) => {
    const updated = passes.get(key);
    if (!updated) return;
    updated.done = Math.max(updated.done, Math.min(1, Number(fraction) || 0));
    let done = 0;
    for (const { weight, done: completion } of passes.values()) done += weight * completion;
    try {
      report?.({ fraction: total > 0 ? Math.min(1, done / total) : 0, ...detail });
    } catch {
      // Whoever watches must not be able to stop the work.
    }
  };
};
