import { createGate, type Gate } from './gate.ts';

export const WORK_KINDS = ['jobs', 'songs', 'footage', 'sound', 'revisions'] as const;
export type WorkKind = (typeof WORK_KINDS)[number];

const FINISHED = 100;

/** Lets a test keep one kind of work at a progress until it says so; at 0 it does not even begin. */
export type Holds = {
  hold(kind: WorkKind, progress: number): void;
  release(kind: WorkKind): void;
  /** Resolves when work that is this far, not begun unless given, may go on. */
  permitted(kind: WorkKind): (signal: AbortSignal, progress?: number) => Promise<void>;
  /** The furthest progress that work of this kind may show. */
  furthest(kind: WorkKind): number;
};

const aborted = (signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => signal.addEventListener('abort', () => resolve(), { once: true }));

export const createHolds = (): Holds => {
  const held = new Map<WorkKind, Gate & { progress: number }>();
  const release = (kind: WorkKind): void => {
    held.get(kind)?.open();
    held.delete(kind);
  };

  return {
    hold: (kind, progress) => {
      release(kind);
      held.set(kind, { ...createGate(), progress });
    },
    release,
    permitted:
      (kind) =>
      async (signal, progress = 0) => {
        // Whoever was let go may be held again, further on.
        for (let gate = held.get(kind); gate && !signal.aborted; gate = held.get(kind)) {
          if (progress < gate.progress) return;
          await Promise.race([gate.opened, aborted(signal)]);
        }
      },
    furthest: (kind) => held.get(kind)?.progress ?? FINISHED,
  };
};
