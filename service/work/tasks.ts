import type { Collection } from '../storage/records.ts';

/** Work that outlives a call, and the process too: what was under way begins again at start. */
export type Tasks = {
  add(id: string): void;
  cancel(id: string): void;
  /** Ends everything under way and waits until it has let go and its records are written. */
  close(): Promise<void>;
};

type Work = { id: string; owner: string; status: string };

export type TasksOptions<T extends Work> = {
  /** What is worked on, by the ids that `add` takes. */
  records: Collection<T>;
  /** The statuses of what waits or is under way. */
  unfinished: T['status'][];
  /** How many of one account run side by side; nobody waits for what another account began. */
  width: number;
  run(id: string, signal: AbortSignal): Promise<void>;
  /** Told of a failure, not of a cancellation. */
  fail(id: string, error: Error): void;
  /** Resolves when a test lets the work go on; at once in ordinary runs. */
  permitted(signal: AbortSignal): Promise<void>;
};

export const createTasks = <T extends Work>({
  records,
  unfinished,
  width,
  run,
  fail,
  permitted,
}: TasksOptions<T>): Tasks => {
  const waiting: string[] = [];
  const running = new Map<string, { owner: string; stop: AbortController; done: Promise<void> }>();

  const work = async (id: string, stop: AbortController): Promise<void> => {
    const { signal } = stop;
    try {
      await permitted(signal);
      signal.throwIfAborted();
      await run(id, signal);
    } catch (error) {
      if (signal.aborted) return;
      // What the work began side by side ends with it.
      stop.abort();
      fail(id, error as Error);
    }
  };

  const forget = (id: string): void => {
    const place = waiting.indexOf(id);
    if (place >= 0) waiting.splice(place, 1);
  };

  const ownerOf = (id: string): string => records.get(id)?.owner ?? '';
  const mayRun = (id: string): boolean =>
    [...running.values()].filter(({ owner }) => owner === ownerOf(id)).length < width;

  const next = (): void => {
    const id = waiting.find(mayRun);
    if (id === undefined) return;
    forget(id);
    const stop = new AbortController();
    const done = work(id, stop).finally(() => {
      running.delete(id);
      next();
    });
    running.set(id, { owner: ownerOf(id), stop, done });
    next();
  };

  const add = (id: string): void => {
    const status = records.get(id)?.status;
    // Cancelled while its record was written, it stays so.
    if (status === undefined || !unfinished.includes(status)) return;
    if (waiting.includes(id) || running.has(id)) return;
    waiting.push(id);
    next();
  };

  for (const { id } of records.all()) add(id);

  return {
    add,
    cancel: (id) => {
      forget(id);
      running.get(id)?.stop.abort();
    },
    close: async () => {
      waiting.length = 0;
      for (const { stop } of running.values()) stop.abort();
      await Promise.all([...running.values()].map(({ done }) => done));
      await records.settled();
    },
  };
};
