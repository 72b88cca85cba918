import { desktopBridge } from '../../bridge.ts';
import { whenBack } from '../offline-files.ts';
import { isOfClip, posterCache, posterCacheKey, requestPoster } from './poster-cache.ts';

const REQUESTS_AT_ONCE = 2;

interface PosterRequest {
  key: string;
  /** How many of them are tiles in sight, or want it at once. */
  urgent: number;
  /** How many callers still wait for it. */
  consumers: number;
  running: boolean;
  promise: Promise<string | null>;
  resolve: (url: string | null) => void;
  run: () => Promise<string | null>;
}

export interface PosterHandle {
  promise: Promise<string | null>;
  promote: () => void;
  cancel: () => void;
}

/** Waiting and running requests in the order of their arrival. */
const requests = new Map<string, PosterRequest>();
let runningCount = 0;
let scheduled = false;

const nextRequest = (): PosterRequest | undefined => {
  const waiting = [...requests.values()].filter((request) => !request.running);
  return waiting.find((request) => request.urgent > 0) ?? waiting[0];
};

const runRequest = async (request: PosterRequest): Promise<void> => {
  request.running = true;
  runningCount++;
  request.resolve(await request.run().catch(() => null));
  requests.delete(request.key);
  runningCount--;
  runPosterQueue();
};

export const runPosterQueue = (): void => {
  scheduled = false;
  while (runningCount < REQUESTS_AT_ONCE) {
    const request = nextRequest();
    if (!request) return;
    void runRequest(request);
  }
};

/** After the next frame, so that all tiles of one screen have asked before any is served. */
const scheduleQueue = (): void => {
  if (scheduled) return;
  scheduled = true;
  requestAnimationFrame(() => setTimeout(runPosterQueue));
};

const addRequest = (key: string, makePoster: () => Promise<string | null>): PosterRequest => {
  let resolve: PosterRequest['resolve'] = () => {};
  const promise = new Promise<string | null>((settle) => {
    resolve = settle;
  });
  const run = async () => {
    const url = await makePoster();
    if (url) posterCache.set(key, url);
    return url;
  };
  const request = { key, urgent: 0, consumers: 0, running: false, promise, resolve, run };
  requests.set(key, request);
  return request;
};

export const queuePoster = (
  key: string,
  path: string,
  clipId: string,
  at: number | undefined,
  rotation: number | null,
  priority: boolean,
): PosterHandle => {
  if (posterCache.has(key)) {
    const url = posterCache.get(key) ?? null;
    return { promise: Promise.resolve(url), promote: () => {}, cancel: () => {} };
  }
  const request =
    requests.get(key) ??
    addRequest(key, () => requestPoster(desktopBridge(), path, clipId, at || 0, rotation));
  request.consumers++;
  let isUrgent = false;
  const promote = () => {
    if (!isUrgent) request.urgent++;
    isUrgent = true;
  };
  if (priority) promote();
  scheduleQueue();

  let waits = true;
  return {
    promise: request.promise,
    promote,
    cancel: () => {
      if (!waits) return;
      waits = false;
      request.consumers--;
      // Others may still wait for it, but not for what they do not see.
      if (isUrgent) request.urgent--;
      if (request.consumers > 0 || request.running) return;
      requests.delete(key);
      request.resolve(null);
    },
  };
};

/** One that is known may be of another clip, which lay there before. */
const queueFirstPoster = (
  path: string,
  priority: boolean,
): Pick<PosterHandle, 'promise' | 'cancel'> => {
  const key = posterCacheKey(path, 0, null);
  let isWanted = true;
  let handle: PosterHandle | undefined;
  const load = async () => {
    const known = posterCache.get(key);
    if (known && !(await isOfClip(desktopBridge(), known, path))) posterCache.delete(key);
    if (!isWanted) return null;
    handle = queuePoster(key, path, path, 0, null, priority);
    return handle.promise;
  };
  return {
    promise: load(),
    cancel: () => {
      isWanted = false;
      handle?.cancel();
    },
  };
};

/**
 * Hands over the picture of a clip's beginning, later where its drive is away; the answered function
 * gives it up.
 */
export const followFirstPoster = (
  path: string,
  priority: boolean,
  show: (url: string) => void,
): (() => void) => {
  let isWanted = true;
  let giveUp = () => {};
  const ask = async () => {
    const handle = queueFirstPoster(path, priority);
    giveUp = handle.cancel;
    const url = await handle.promise;
    if (!isWanted) return;
    if (url) show(url);
    else giveUp = whenBack(path, ask);
  };
  void ask();
  return () => {
    isWanted = false;
    giveUp();
  };
};

/** Has posters made ahead of their screen; the answered function cancels what still waits. */
export const prefetchBrollPosters = (
  items: { path: string; at?: number; rotation?: number | null }[],
): (() => void) => {
  if (!desktopBridge()?.generatePoster) return () => {};
  const handles = items.map(({ path, at, rotation = null }) => {
    const key = posterCacheKey(path, at || 0, rotation);
    return queuePoster(key, path, `broll:${path}@${at}`, at, rotation, false);
  });
  return () => {
    for (const handle of handles) handle.cancel();
  };
};
