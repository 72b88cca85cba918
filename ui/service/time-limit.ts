/** For calls that somebody waits for. */
export const SILENCE_LIMIT_MS = 20_000;

/** What a call is given to be watched by. */
export interface Line {
  signal: AbortSignal;
  /** Has to run whenever something of the answer came. */
  onData: () => void;
}

/**
 * Gives a call up once nothing has come for a while: a line can die without a word. A long answer
 * may take its time.
 */
export const whileHeard = async <T>(
  silenceMs: number,
  call: (line: Line) => Promise<T>,
): Promise<T> => {
  const silence = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const onData = () => {
    clearTimeout(timer);
    timer = setTimeout(() => silence.abort(), silenceMs);
  };
  onData();
  try {
    return await call({ signal: silence.signal, onData });
  } finally {
    clearTimeout(timer);
  }
};
