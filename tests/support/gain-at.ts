/** How loud a sound is at a time whose level runs in straight lines between its points. */
export const gainAt = (
  levels: readonly (readonly [time: number, gain: number])[],
  time: number,
): number => {
  const before = levels.findLast(([at]) => at <= time);
  const after = levels.find(([at]) => at > time);
  if (!before || !after) return (before ?? after)?.[1] ?? 1;
  return before[1] + ((after[1] - before[1]) * (time - before[0])) / (after[0] - before[0]);
};
