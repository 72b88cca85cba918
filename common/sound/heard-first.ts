/** Seconds on one clock. */
export interface Stretch {
  start: number;
  end: number;
}

/** Files that a camera wrote without a break seem to lie so far apart: nobody else is heard in between. */
const NO_BREAK = 0.05;

/** Which source is heard when: each of them wherever none of those before it ran. */
export const heardFirst = <Source extends Stretch>(
  { start, end }: Stretch,
  sources: Source[],
): (Stretch & { source: Source })[] => {
  const heard: (Stretch & { source: Source })[] = [];
  let open: Stretch[] = [{ start, end }];
  for (const source of sources)
    open = open.flatMap((hole) => {
      const from = Math.max(hole.start, source.start);
      const to = Math.min(hole.end, source.end);
      if (to - from <= NO_BREAK) return hole;
      heard.push({ source, start: from, end: to });
      const left = [
        { start: hole.start, end: from },
        { start: to, end: hole.end },
      ];
      return left.filter((rest) => rest.end > rest.start);
    });
  return heard.sort((a, b) => a.start - b.start);
};
