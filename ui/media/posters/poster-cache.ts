import type { DesktopBridge } from '../../../common/bridge/table.ts';
import { createSingleFlight } from '../../../common/single-flight.ts';
import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import { clipVersion } from '../file-address.ts';
import { isReplaced } from '../replaced-files.ts';

const SAVE_DELAY_MS = 150;
const KEPT_MS = 30 * 24 * 60 * 60 * 1000;

type PosterUrl = string | null | undefined;

export interface PosterLru {
  has: (key: string) => boolean;
  /** A hit becomes the most recently used. */
  get: (key: string) => string | undefined;
  set: (key: string, url: string) => void;
  delete: (key: string) => void;
  flush: () => void;
  /** The cached address, or the producer's: it runs once for all who ask meanwhile. */
  load: (key: string, producer: () => Promise<PosterUrl>) => Promise<PosterUrl>;
}

interface PosterLruOptions {
  storage?: Pick<Storage, 'getItem' | 'setItem'> | null;
  storageKey?: string;
  maxBytes?: number;
}

const isEntry = (entry: unknown): entry is [string, string] =>
  Array.isArray(entry) &&
  entry.length === 2 &&
  typeof entry[0] === 'string' &&
  typeof entry[1] === 'string';

/** Texts are stored with two bytes a character. */
const byteLength = (text: string): number => text.length * 2;

export const createPosterLru = (
  capacity = 2048,
  {
    storage = null,
    storageKey = 'tovix.board.posters.v2',
    maxBytes = 2 * 1024 * 1024,
  }: PosterLruOptions = {},
): PosterLru => {
  const restore = (): [string, string][] => {
    try {
      const text = storage?.getItem(storageKey) ?? 'null';
      if (byteLength(text) > maxBytes) return [];
      const stored = JSON.parse(text);
      if (!(stored?.expires > Date.now()) || !Array.isArray(stored.entries)) return [];
      return stored.entries.slice(-capacity).filter(isEntry);
    } catch {
      return [];
    }
  };

  /** Least recently used first. */
  const urls = new Map(restore());
  const loads = createSingleFlight<PosterUrl>();
  let saving: ReturnType<typeof setTimeout> | undefined;

  /** The most recently used entries that fit. */
  const storedText = (): string => {
    const head = `{"expires":${Date.now() + KEPT_MS},"entries":[`;
    let size = byteLength(`${head}]}`);
    const kept: string[] = [];
    for (const entry of [...urls].reverse()) {
      const text = JSON.stringify(entry);
      size += byteLength(kept.length ? `,${text}` : text);
      if (size > maxBytes) break;
      kept.push(text);
    }
    return `${head}${kept.reverse().join(',')}]}`;
  };

  const flush = () => {
    clearTimeout(saving);
    saving = undefined;
    try {
      storage?.setItem(storageKey, storedText());
    } catch {
      // A full storage costs only the head start of the next visit.
    }
  };

  const saveSoon = () => {
    if (storage) saving ??= setTimeout(flush, SAVE_DELAY_MS);
  };

  const set = (key: string, url: string) => {
    urls.delete(key);
    urls.set(key, url);
    for (const oldest of urls.keys()) {
      if (urls.size <= capacity) break;
      urls.delete(oldest);
    }
    saveSoon();
  };

  return {
    has: (key) => urls.has(key),
    get: (key) => {
      const url = urls.get(key);
      if (url === undefined) return undefined;
      urls.delete(key);
      urls.set(key, url);
      return url;
    },
    set,
    delete: (key) => {
      urls.delete(key);
      saveSoon();
    },
    flush,
    load: async (key, producer) => {
      const known = urls.get(key);
      if (known) return known;
      return loads.run(key, async () => {
        const url = await producer();
        if (url) set(key, url);
        return url;
      });
    },
  };
};

/** `at` in seconds, 0 for the start; a rotation of null follows the file's own. */
export const posterCacheKey = (path: string, at: number, rotation: number | null): string =>
  JSON.stringify([path, at, rotation]);

export const posterCache = createPosterLru(2048, { storage: safeLocalStorage });

globalThis.addEventListener?.('pagehide', posterCache.flush);

type PosterBridge = Partial<Pick<DesktopBridge, 'generatePoster' | 'pathToFileUrl' | 'statFile'>>;

/** Grows when posters come out differently: each known one is asked for again, once. */
const LOOK = '-2';

const posterVersion = async (
  bridge: PosterBridge | undefined,
  path: string,
): Promise<string | null> => {
  const version = await clipVersion(bridge, path);
  return version && `${version}${LOOK}`;
};

/** Has a poster made and answers its address, which changes with the clip; null when there is none. */
export const requestPoster = async (
  bridge: PosterBridge | undefined,
  ...request: Parameters<DesktopBridge['generatePoster']>
): Promise<string | null> => {
  if (!bridge?.generatePoster || !bridge.pathToFileUrl || isReplaced(request[0])) return null;
  const version = await posterVersion(bridge, request[0]);
  const poster = await bridge.generatePoster(...request);
  if (!poster?.posterPath) return null;
  return `${await bridge.pathToFileUrl(poster.posterPath)}${version ?? ''}`;
};

/** Whether a poster shows the clip that lies at a path now; a clip that is away keeps its poster. */
export const isOfClip = async (
  bridge: PosterBridge | undefined,
  url: string,
  path: string,
): Promise<boolean> => {
  const version = await posterVersion(bridge, path);
  return version === null || url.endsWith(version);
};

export const loadPoster = async (
  cache: PosterLru,
  bridge: PosterBridge | undefined,
  { path, at, rotation = null }: { path: string; at: number; rotation?: number | null },
): Promise<PosterUrl> => {
  const key = posterCacheKey(path, at, rotation);
  const known = cache.get(key);
  if (known && !(await isOfClip(bridge, known, path))) cache.delete(key);
  return cache.load(key, () => requestPoster(bridge, path, `${path}@${at}`, at, rotation));
};
