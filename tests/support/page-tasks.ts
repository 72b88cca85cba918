import type { Page } from 'playwright-core';

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Microseconds of the trace's clock. */
  ts: number;
  /** Microseconds by the clock. */
  dur?: number;
  /** Microseconds that the thread computed; what it waited for is not in it. */
  tdur?: number;
}

const START = 'page-tasks-start';

/**
 * Milliseconds that the page's thread computed for its longest task while `act` ran: so long was the
 * page deaf to the user at most. A busy machine lengthens a task, but hardly what it computes. By the
 * clock a task also has what it waited for, as for an answer of the back-end.
 */
export const longestPageTask = async (
  page: Page,
  act: () => Promise<unknown>,
  { byClock = false } = {},
): Promise<number> => {
  const browser = page.context().browser();
  if (!browser) throw new Error('The page has no browser');
  await browser.startTracing(page, {
    categories: ['disabled-by-default-devtools.timeline', 'blink.user_timing'],
  });
  let trace: Buffer;
  try {
    await page.evaluate((name) => performance.mark(name), START);
    await act();
    // The last task answers before it ends, and one that has not ended has no length.
    await page.evaluate(() => {});
  } finally {
    trace = await browser.stopTracing();
  }
  const { traceEvents: events }: { traceEvents: TraceEvent[] } = JSON.parse(trace.toString());
  const start = events.find(({ name }) => name === START);
  if (!start) throw new Error('The trace does not tell when it began');
  // The task that marks the start is the driver's own, and no short one.
  const tasks = events.filter(
    ({ name, pid, tid, ts }) =>
      name === 'RunTask' && pid === start.pid && tid === start.tid && ts > start.ts,
  );
  if (tasks.length === 0) throw new Error('The trace holds none of the page’s tasks');
  return Math.max(...tasks.map(({ dur = 0, tdur = 0 }) => (byClock ? dur : tdur))) / 1000;
};

/** What `compute` takes a page on the machine that the limits were chosen on, with nothing else to do. */
const QUIET_MS = 14;

/** Processors that all are busy compute more slowly, not only later: how many times, at this moment. */
const slowness = (page: Page): Promise<number> =>
  page.evaluate((quietMs) => {
    const compute = () => {
      const rows = Array.from({ length: 20_000 }, (_, place) => ({
        place,
        name: String((place * 7919) % 20_011),
      }));
      rows.sort((a, b) => (a.name < b.name ? -1 : 1));
      return JSON.parse(JSON.stringify(rows));
    };
    const times = Array.from({ length: 6 }, () => {
      const start = performance.now();
      compute();
      return performance.now() - start;
    });
    return Math.max(1, Math.min(...times) / quietMs);
  }, QUIET_MS);

/** The page's longest task as it would be on a machine with nothing else to do. */
export const quietPageTask = async (page: Page, act: () => Promise<unknown>): Promise<number> => {
  const longest = await longestPageTask(page, act);
  return longest / (await slowness(page));
};

/** More of it and the user notices. */
const NOTICED_MS = 50;

/**
 * The same, in up to four turns: other programs lengthen a task now and then, but what the page
 * itself needs, it needs every time.
 */
export const ownPageTask = async (page: Page, act: () => Promise<unknown>): Promise<number> => {
  let longest = Number.POSITIVE_INFINITY;
  for (let turn = 0; turn < 4 && longest >= NOTICED_MS; turn++)
    longest = Math.min(longest, await quietPageTask(page, act));
  return longest;
};
