/** For calls that somebody waits for. */
export const CALL_LIMIT_MS = 20_000;

/** Gives a call up after a while: a line can die without a word. */
export const withinTime = async <T>(
  limitMs: number,
  call: (signal: AbortSignal) => Promise<T>,
): Promise<T> => {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), limitMs);
  try {
    return await call(limit.signal);
  } finally {
    clearTimeout(timer);
  }
};
