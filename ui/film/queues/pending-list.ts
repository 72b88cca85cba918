import type { KeptValue } from '../../projects/storage/kept-value.ts';

/** What waits to be sent, the oldest first; it outlives failures and restarts. */
export interface PendingList<Entry> {
  read(): Entry[];
  /** The newest are kept. */
  write(entries: Entry[]): void;
}

export const createPendingList = <Entry>(
  kept: KeptValue<Entry[]>,
  most: number,
): PendingList<Entry> => ({
  read: () => {
    const stored = kept.get();
    return Array.isArray(stored)
      ? stored.filter((entry) => typeof entry === 'object' && entry)
      : [];
  },
  write: (entries) => kept.set(entries.slice(-most)),
});

const REFUSALS = [400, 404, 409, 413, 422];

/** The service will never take it, however often it is sent. */
export const isRefusedForGood = (error: unknown): boolean =>
  REFUSALS.includes((error as { status?: number } | null)?.status ?? 0);
