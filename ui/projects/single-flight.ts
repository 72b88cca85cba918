/** Callers that ask for the same thing at the same time share one run of it. */
export interface SingleFlight<Result, Progress extends unknown[]> {
  /** Without a key the task is the caller's own. */
  run(
    key: string | null,
    task: (report: (...progress: Progress) => void) => Promise<Result>,
    onProgress?: ((...progress: Progress) => void) | null,
  ): Promise<Result>;
}

interface Flight<Result, Progress extends unknown[]> {
  result: Promise<Result>;
  listeners: Set<(...progress: Progress) => void>;
  last: Progress | null;
}

export const createSingleFlight = <Result, Progress extends unknown[]>(): SingleFlight<
  Result,
  Progress
> => {
  const flights = new Map<string, Flight<Result, Progress>>();

  const start = (
    key: string,
    task: (report: (...progress: Progress) => void) => Promise<Result>,
  ): Flight<Result, Progress> => {
    const listeners: Flight<Result, Progress>['listeners'] = new Set();
    const report = (...progress: Progress) => {
      flight.last = progress;
      for (const listener of listeners) {
        try {
          listener(...progress);
        } catch {}
      }
    };
    const result = Promise.resolve()
      .then(() => task(report))
      .finally(() => {
        if (flights.get(key) === flight) flights.delete(key);
      });
    const flight: Flight<Result, Progress> = { result, listeners, last: null };
    flights.set(key, flight);
    return flight;
  };

  return {
    run: async (key, task, onProgress) => {
      if (!key) return task(onProgress ?? (() => {}));
      const flight = flights.get(key) ?? start(key, task);
      if (!onProgress) return flight.result;
      // A function of its own for every caller, so that two may bring the same one.
      const listener = (...progress: Progress) => onProgress(...progress);
      flight.listeners.add(listener);
      try {
        if (flight.last) listener(...flight.last);
        return await flight.result;
      } finally {
        flight.listeners.delete(listener);
      }
    },
  };
};
