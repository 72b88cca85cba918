import { createGate, type Gate } from './gate.ts';

const FINISHED = 100;

/** Lets a test keep one kind of work at a progress until it says so; at 0 it does not even begin. */
export type Holds = {
  /** The kinds of work that can be held: those that ask for permission. */
  kinds(): string[];
  hold(kind: string, progress: number): void;
  release(kind: string): void;
  /** So many pieces of work of this kind fail when their turn comes. */
  fail(kind: string, times: number): void;
  /** Resolves when work that is this far, not begun unless given, may go on. */
  permitted(kind: string): (signal: AbortSignal, progress?: number) => Promise<void>;
  /** The furthest progress that work of this kind may show. */
  furthest(kind: string): number;
};

const aborted = (signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => signal.addEventListener('abort', () => resolve(), { once: true }));

export const createHolds = (): Holds => {
  const held = new Map<string, Gate & { progress: number }>();
  const kinds = new Set<string>();
  const failures = new Map<string, number>();
  const release = (kind: string): void => {
    held.get(kind)?.open();
    held.delete(kind);
  };

  return {
    kinds: () => [...kinds],
    hold: (kind, progress) => {
      release(kind);
      held.set(kind, { ...createGate(), progress });
    },
    release,
    fail: (kind, times) => {
      failures.set(kind, times);
    },
    permitted: (kind) => {
      kinds.add(kind);
      return async (signal, progress = 0) => {
        // Whoever was let go may be held again, further on.
        for (let gate = held.get(kind); gate && !signal.aborted; gate = held.get(kind)) {
          if (progress < gate.progress) return;
          await Promise.race([gate.opened, aborted(signal)]);
        }
        const failing = failures.get(kind) ?? 0;
        if (failing === 0 || signal.aborted) return;
        failures.set(kind, failing - 1);
        throw new Error('This failure was asked for.');
      };
    },
    furthest: (kind) => held.get(kind)?.progress ?? FINISHED,
  };
};
