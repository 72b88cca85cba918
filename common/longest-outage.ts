/** For so long an upload waits for a line to the service, which keeps its job meanwhile. */
export const LONGEST_OUTAGE_MS = 5 * 60_000;
