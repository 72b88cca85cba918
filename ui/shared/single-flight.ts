/** Callers that ask for the same thing at the same time share one run of it. */
export interface SingleFlight<Result, Progress extends unknown[]> {
  /** Without a key the task is the caller's own. */
  run(
    key: string | null,
    task: Task<Result, Progress>,
    onProgress?: ((...progress: Progress) => void) | null,
    signal?: AbortSignal | null,
  ): Promise<Result>;
}

/** `abandoned` fires when everybody who waited has cancelled. */
type Task<Result, Progress extends unknown[]> = (
  report: (...progress: Progress) => void,
  abandoned?: AbortSignal | null,
) => Promise<Result>;

interface Flight<Result, Progress extends unknown[]> {
  result: Promise<Result>;
  listeners: Set<(...progress: Progress) => void>;
  last: Progress | null;
  waiting: number;
  abandon(): void;
}

export const createSingleFlight = <Result, Progress extends unknown[]>(): SingleFlight<
  Result,
  Progress
> => {
  const flights = new Map<string, Flight<Result, Progress>>();

  const start = (key: string, task: Task<Result, Progress>): Flight<Result, Progress> => {
    const listeners: Flight<Result, Progress>['listeners'] = new Set();
    const abandoned = new AbortController();
    const report = (...progress: Progress) => {
      flight.last = progress;
      for (const listener of listeners) {
        try {
          listener(...progress);
        } catch {}
      }
    };
    const forget = () => {
      if (flights.get(key) === flight) flights.delete(key);
    };
    const flight: Flight<Result, Progress> = {
      result: Promise.resolve()
        .then(() => task(report, abandoned.signal))
        .finally(forget),
      listeners,
      last: null,
      waiting: 0,
      abandon: () => {
        // Whoever asks from now on needs a run that goes on.
        forget();
        abandoned.abort();
      },
    };
    flights.set(key, flight);
    return flight;
  };

  return {
    run: async (key, task, onProgress, signal) => {
      if (!key) return task(onProgress ?? (() => {}), signal);
      const flight = flights.get(key) ?? start(key, task);
      // A function of its own for every caller, so that two may bring the same one.
      const listener = (...progress: Progress) => onProgress?.(...progress);
      const leave = () => {
        flight.waiting -= 1;
        if (flight.waiting === 0) flight.abandon();
      };
      flight.waiting += 1;
      flight.listeners.add(listener);
      signal?.addEventListener('abort', leave);
      try {
        if (flight.last) listener(...flight.last);
        return await flight.result;
      } finally {
        flight.listeners.delete(listener);
        signal?.removeEventListener('abort', leave);
      }
    },
  };
};
