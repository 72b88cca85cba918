import { readStored } from '../shared/stored-json.ts';

/** Finished cloud analyses, kept for a week so that the same footage is not analysed again. */

export interface ReuseStorage {
  getItem(key: string): string | null;
  setItem(key: string, text: string): unknown;
}

export interface ReuseQuery<Value> {
  owner: string | null | undefined;
  kind: string;
  /** Keys of what the analysis is made from. */
  sources: string[];
  ttl?: number;
  /** An analysis of more sources than asked for serves too. */
  subset?: boolean;
  /** Whether a result is worth keeping. */
  accept?: (value: Value) => boolean;
}

export interface AnalysisReuse {
  run<Value>(query: ReuseQuery<Value>, compute: () => Promise<Value> | Value): Promise<Value>;
  /** Forgets every result that the test recognises. */
  invalidate(owner: string, kind: string, isStale: (value: unknown) => boolean): void;
}

interface Entry {
  sources: string[];
  at: number;
  value: unknown;
}

const WEEK_MS = 7 * 24 * 3600 * 1000;
const MOST_ENTRIES = 40;

const storageKey = (owner: string, kind: string): string =>
  `tovix.analysisReuse.v1.${encodeURIComponent(owner)}.${kind}`;

export const createAnalysisReuse = ({
  storage,
  now = Date.now,
}: {
  storage: ReuseStorage;
  now?: () => number;
}): AnalysisReuse => {
  const written = new Map<string, Entry[]>();
  const running = new Set<{ key: string; sources: string[]; result: Promise<unknown> }>();

  const read = (key: string): Entry[] => {
    const known = written.get(key);
    if (known) return known;
    const stored = readStored<Entry[]>(storage, key);
    return Array.isArray(stored) ? stored.filter((entry) => Array.isArray(entry?.sources)) : [];
  };

  const write = (key: string, entries: Entry[]): void => {
    const kept = entries.slice(-MOST_ENTRIES);
    written.set(key, kept);
    try {
      storage.setItem(key, JSON.stringify(kept));
    } catch {}
  };

  return {
    run: async (query, compute) => {
      const { owner, kind, sources, ttl = WEEK_MS, subset = false, accept = () => true } = query;
      if (!owner || sources.length === 0) return compute();
      type Value = Awaited<ReturnType<typeof compute>>;
      const key = storageKey(owner, kind);
      const matches = (other: { sources: string[] }) =>
        (subset || other.sources.length === sources.length) &&
        sources.every((source) => other.sources.includes(source));

      const kept = read(key).find((entry) => matches(entry) && now() - entry.at < ttl);
      if (kept) return structuredClone(kept.value) as Value;

      const known = [...running].find((run) => run.key === key && matches(run));
      if (known) return structuredClone(await known.result) as Value;

      const result = Promise.resolve().then(compute);
      const run = { key, sources, result };
      running.add(run);
      try {
        const value = await result;
        if (accept(value)) {
          const others = read(key).filter((entry) => !matches(entry));
          write(key, [...others, { sources, at: now(), value: structuredClone(value) }]);
        }
        return structuredClone(value);
      } finally {
        running.delete(run);
      }
    },

    invalidate: (owner, kind, isStale) => {
      const key = storageKey(owner, kind);
      write(
        key,
        read(key).filter(({ value }) => !isStale(value)),
      );
    },
  };
};

/** One key for each file as it lies on the disk now. */
export const analysisSourceKeys = (
  files: { path: string; name?: string }[],
  stat: (path: string) => Promise<{ size: number; mtimeMs: number } | null>,
): Promise<string[]> =>
  Promise.all(
    files.map(async ({ path, name }) => {
      const { size = 0, mtimeMs } = (await stat(path)) ?? {};
      if (!(size > 0) || !Number.isFinite(mtimeMs))
        throw new Error('Unable to read the source files');
      return JSON.stringify([path, name ?? '', size, mtimeMs]);
    }),
  );

let shared: AnalysisReuse | undefined;

/** The page's one cache, in the owner's project storage where there is one. */
export const sharedAnalysisReuse = (): AnalysisReuse => {
  const page = globalThis as { tovixProjectStorage?: ReuseStorage };
  shared ??= createAnalysisReuse({ storage: page.tovixProjectStorage ?? localStorage });
  return shared;
};
