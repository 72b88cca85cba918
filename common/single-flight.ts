/** Callers that ask for the same thing at the same time share one run of it; nothing is kept after. */
export interface SingleFlight<Result, Progress extends unknown[]> {
  /** Without a key the task is the caller's own. */
  run(
    key: string | null,
    task: Task<Result, Progress>,
    onProgress?: ((...progress: Progress) => void) | null,
    signal?: Cancellation | null,
  ): Promise<Result>;
}

/** What is asked of an abort signal here. */
export interface Cancellation {
  readonly aborted: boolean;
}

/** The task is cancelled when everybody who waits for it has cancelled. */
type Task<Result, Progress extends unknown[]> = (
  report: (...progress: Progress) => void,
  signal?: Cancellation | null,
) => Promise<Result>;

interface Caller<Progress extends unknown[]> {
  onProgress?: ((...progress: Progress) => void) | null;
  signal?: Cancellation | null;
}

interface Flight<Result, Progress extends unknown[]> {
  result: Promise<Result>;
  callers: Set<Caller<Progress>>;
  last: Progress | null;
}

export const createSingleFlight = <Result, Progress extends unknown[] = []>(): SingleFlight<
  Result,
  Progress
> => {
  const flights = new Map<string, Flight<Result, Progress>>();

  const start = (key: string, task: Task<Result, Progress>): Flight<Result, Progress> => {
    const callers: Flight<Result, Progress>['callers'] = new Set();
    const forget = () => {
      if (flights.get(key) === flight) flights.delete(key);
    };
    const report = (...progress: Progress) => {
      flight.last = progress;
      for (const { onProgress } of callers) {
        try {
          onProgress?.(...progress);
        } catch {}
      }
    };
    const everybody: Cancellation = {
      get aborted() {
        for (const { signal } of callers) if (!signal?.aborted) return false;
        // Whoever asks from now on needs a run that goes on.
        forget();
        return true;
      },
    };
    const flight: Flight<Result, Progress> = {
      result: Promise.resolve()
        .then(() => task(report, everybody))
        .finally(forget),
      callers,
      last: null,
    };
    flights.set(key, flight);
    return flight;
  };

  return {
    run: async (key, task, onProgress, signal) => {
      if (!key) return task(onProgress ?? (() => {}), signal);
      const flight = flights.get(key) ?? start(key, task);
      const caller = { onProgress, signal };
      flight.callers.add(caller);
      try {
        if (flight.last) onProgress?.(...flight.last);
        return await flight.result;
      } finally {
        flight.callers.delete(caller);
      }
    },
  };
};
