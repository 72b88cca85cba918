export const WORK_KINDS = ['jobs', 'songs', 'footage', 'sound'] as const;
export type WorkKind = (typeof WORK_KINDS)[number];

/** Lets a test keep one kind of work from starting until it says so. */
export type Holds = {
  hold(kind: WorkKind): void;
  release(kind: WorkKind): void;
  permitted(kind: WorkKind): (signal: AbortSignal) => Promise<void>;
};

export const createHolds = (): Holds => {
  const held = new Set<WorkKind>();
  const waiting = new Map<() => void, WorkKind>();

  return {
    hold: (kind) => {
      held.add(kind);
    },
    release: (kind) => {
      held.delete(kind);
      for (const [go, waitsFor] of waiting) if (waitsFor === kind) go();
    },
    permitted: (kind) => (signal) =>
      new Promise((resolve) => {
        if (!held.has(kind) || signal.aborted) return resolve();
        const go = () => {
          waiting.delete(go);
          signal.removeEventListener('abort', go);
          resolve();
        };
        waiting.set(go, kind);
        signal.addEventListener('abort', go);
      }),
  };
};
