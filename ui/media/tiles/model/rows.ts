/** From the first row to the one after the last. */
export interface Rows {
  first: number;
  end: number;
}

/**
 * The rows to draw next on the way from those drawn to those wanted: what is in sight comes first,
 * and no more than `most` rows are new.
 */
export const nextRows = (drawn: Rows, wanted: Rows, sight: Rows, most: number): Rows => {
  let first = Math.max(drawn.first, wanted.first);
  let end = Math.min(drawn.end, wanted.end);
  if (first >= end) first = end = sight.first;
  let left = most;
  const reach = (limit: Rows) => {
    const down = Math.min(left, Math.max(0, limit.end - end));
    end += down;
    const up = Math.min(left - down, Math.max(0, first - limit.first));
    first -= up;
    left -= down + up;
  };
  reach(sight);
  reach(wanted);
  return { first, end };
};
