/** A burst of changes is written this long after its last one. */
const PAUSE_MS = 300;
/** A burst that does not end is written this often. */
const LONGEST_WAIT_MS = 2000;

/** Tells when what its user works on is written: a lone change at once, steady work every moment. */
export interface SaveTimer {
  /** Something changed: it is written soon. */
  change(): void;
  /** What was changed is being written, whoever asked for it. */
  noteWrite(): void;
  /** The write failed: another one follows, a little later. */
  retry(): void;
  /** Nothing that was changed waits any more. */
  drop(): void;
  isWaiting(): boolean;
}

export const createSaveTimer = (write: () => unknown): SaveTimer => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let changedAt: number | null = null;
  let writtenAt = Number.NEGATIVE_INFINITY;
  const drop = (): void => {
    clearTimeout(timer);
    changedAt = null;
  };
  return {
    change: () => {
      const now = Date.now();
      changedAt ??= now;
      const isAlone = now - writtenAt >= PAUSE_MS && changedAt === now;
      const wait = isAlone ? 0 : Math.min(PAUSE_MS, changedAt + LONGEST_WAIT_MS - now);
      clearTimeout(timer);
      timer = setTimeout(write, Math.max(0, wait));
    },
    noteWrite: () => {
      drop();
      writtenAt = Date.now();
    },
    retry: () => {
      clearTimeout(timer);
      changedAt ??= Date.now();
      timer = setTimeout(write, LONGEST_WAIT_MS);
    },
    drop,
    isWaiting: () => changedAt !== null,
  };
};
