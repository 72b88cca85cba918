import { type RefObject, useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { desktopBridge } from '../../bridge.ts';
import { whenBack } from '../offline-files.ts';
import { replacedFiles } from '../replaced-files.ts';
import { isOfClip, posterCache, posterCacheKey } from './poster-cache.ts';
import { queuePoster } from './poster-queue.ts';

export interface PosterRequest {
  path: string;
  clipId: string;
  /** Seconds; the start when missing. */
  at?: number;
  /** Degrees set by hand; null follows the file's own rotation. */
  rotation?: number | null;
  /** Wait with the poster until the tile comes into sight. */
  lazy?: boolean;
}

interface ShownPoster {
  key: string;
  path: string;
  at: number;
  rotation: number | null;
  /** Null while a poster that could not be read is made again. */
  url: string | null;
}

const HELD_PICTURES = 600;

/**
 * The last pictures shown: fetching one for a tile costs more than all else that the tile does, and
 * the browser forgets it with the last tile that shows it.
 */
const held = new Map<string, HTMLImageElement>();

const decodes = async (url: string): Promise<boolean> => {
  const image = held.get(url) ?? new Image();
  if (!image.src) image.src = url;
  try {
    await image.decode();
  } catch {
    held.delete(url);
    return false;
  }
  held.delete(url);
  held.set(url, image);
  for (const oldest of held.keys()) {
    if (held.size <= HELD_PICTURES) break;
    held.delete(oldest);
  }
  return true;
};

const heldPoster = (key: string): string | undefined => {
  const url = posterCache.get(key);
  return url !== undefined && held.has(url) ? url : undefined;
};

/** Calls back once when the element comes near the visible part of its scrolling area. */
const whenNear = (element: HTMLElement, onNear: () => void): (() => void) => {
  // The tile may be drawn into another window than this code runs in.
  const Observer = element.ownerDocument.defaultView?.IntersectionObserver;
  if (!Observer) return () => {};
  const observer = new Observer(
    (entries) => {
      if (!entries.some((entry) => entry.isIntersecting)) return;
      observer.disconnect();
      onNear();
    },
    { root: element.closest('[data-poster-scroll-root]'), rootMargin: '120px 0px' },
  );
  observer.observe(element);
  return () => observer.disconnect();
};

/** How a poster of one rotation stands in for another until that one arrives. */
const turnBetween = (shown: number | null, wanted: number | null): string | undefined => {
  const turn = ((wanted ?? 0) - (shown ?? 0) + 360) % 360;
  if (!turn) return undefined;
  return `rotate(${turn}deg)${turn === 90 || turn === 270 ? ' scale(0.5625)' : ''}`;
};

interface Poster {
  /** Goes onto the element that shows the poster. */
  element: RefObject<HTMLDivElement | null>;
  url?: string | null;
  transform?: string;
  /** There is none to be had. */
  missing: boolean;
}

/** The poster of a clip, for whatever shows it. */
export const usePoster = ({
  path: file,
  clipId,
  at = 0,
  rotation = null,
  lazy = false,
}: PosterRequest): Poster => {
  const isOther = useStore(replacedFiles, ({ paths }) => paths.has(file));
  const path = isOther ? '' : file;
  const element = useRef<HTMLDivElement>(null);
  const [shown, setShown] = useState<ShownPoster | null>(null);
  const [missingKey, setMissingKey] = useState<string | null>(null);
  const key = posterCacheKey(path, at, rotation);
  const isMissing = missingKey === key;
  const [attempt, setAttempt] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks anew
  useEffect(() => {
    if (!path || !desktopBridge()?.generatePoster) return;
    let current = true;
    const request = () => queuePoster(key, path, clipId, at, rotation, !lazy);
    const show = (url: string | null) => setShown({ key, path, at, rotation, url });
    const watched = lazy && !posterCache.has(key) ? element.current : null;
    let handle = request();
    const stopWatching = watched && whenNear(watched, () => handle.promote());

    const load = async () => {
      let url = await handle.promise;
      if (!current) return;
      if (!url) return setMissingKey(key);
      const fits = (await isOfClip(desktopBridge(), url, path)) && (await decodes(url));
      if (!current) return;
      if (!fits) {
        posterCache.delete(key);
        handle.cancel();
        handle = request();
        // The new poster may have the old address: only a tile without it fetches it again.
        show(null);
        url = await handle.promise;
      }
      if (!current) return;
      if (url) show(url);
      else setMissingKey(key);
    };
    void load();

    return () => {
      current = false;
      stopWatching?.();
      handle.cancel();
    };
  }, [key, path, clipId, at, rotation, lazy, attempt]);

  useEffect(() => {
    if (!isMissing || !path) return;
    return whenBack(path, () => {
      setMissingKey(null);
      setAttempt((count) => count + 1);
    });
  }, [isMissing, path]);

  let url = shown?.key === key ? shown.url : heldPoster(key);
  let transform: string | undefined;
  if (!url && shown?.path === path && shown.at === at) {
    url = shown.url;
    transform = turnBetween(shown.rotation, rotation);
  }
  return { element, url, transform, missing: isOther || isMissing };
};
