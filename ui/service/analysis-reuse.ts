import { parseStored } from '../shared/stored-json.ts';

/** Finished cloud analyses, kept for a week so that the same footage is not analysed again. */

/** Analyses are large: neither call may hold up the page. */
export interface ReuseStorage {
  readItem(key: string): Promise<string | null>;
  writeItem(key: string, text: string): Promise<void>;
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
  invalidate(owner: string, kind: string, isStale: (value: unknown) => boolean): Promise<void>;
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

  const readStored = async (key: string): Promise<Entry[]> => {
    const stored = parseStored<Entry[]>(await storage.readItem(key).catch(() => null));
    return Array.isArray(stored) ? stored.filter((entry) => Array.isArray(entry?.sources)) : [];
  };

  const read = async (key: string): Promise<Entry[]> => written.get(key) ?? readStored(key);

  const change = async (key: string, next: (entries: Entry[]) => Entry[]): Promise<void> => {
    const stored = await read(key);
    // Another result may have been written while this one waited.
    const kept = next(written.get(key) ?? stored).slice(-MOST_ENTRIES);
    written.set(key, kept);
    await storage.writeItem(key, JSON.stringify(kept)).catch(() => {});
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

      const entries = await read(key);
      const kept = entries.find((entry) => matches(entry) && now() - entry.at < ttl);
      if (kept) return structuredClone(kept.value) as Value;

      const known = [...running].find((run) => run.key === key && matches(run));
      if (known) return structuredClone(await known.result) as Value;

      const result = Promise.resolve().then(compute);
      const run = { key, sources, result };
      running.add(run);
      try {
        const value = await result;
        if (accept(value)) {
          const found = { sources, at: now(), value: structuredClone(value) };
          await change(key, (known) => [...known.filter((entry) => !matches(entry)), found]);
        }
        return structuredClone(value);
      } finally {
        running.delete(run);
      }
    },

    invalidate: (owner, kind, isStale) =>
      change(storageKey(owner, kind), (known) => known.filter(({ value }) => !isStale(value))),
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

const inPage: ReuseStorage = {
  readItem: async (key) => localStorage.getItem(key),
  writeItem: async (key, text) => localStorage.setItem(key, text),
};

/** The page's one cache, in the owner's project storage where there is one. */
export const sharedAnalysisReuse = (): AnalysisReuse => {
  const page = globalThis as { tovixProjectStorage?: ReuseStorage };
  shared ??= createAnalysisReuse({ storage: page.tovixProjectStorage ?? inPage });
  return shared;
};
