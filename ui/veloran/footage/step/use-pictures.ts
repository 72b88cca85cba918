import { useEffect, useState } from 'react';
import type { FootageFile } from '../../../../common/films/footage.ts';
import { desktopBridge } from '../../../bridge.ts';
import { isOfClip, posterCache, posterCacheKey } from '../../../media/posters/poster-cache.ts';
import { type PosterHandle, queuePoster } from '../../../media/posters/poster-queue.ts';
import { sampleOfDay } from '../day-sample.ts';

/** Posters of the day from its beginning to its end, for a strip; null for one that is being made. */
export const useFootagePictures = (files: FootageFile[]): (string | null)[] => {
  const [posters, setPosters] = useState<ReadonlyMap<string, string>>(new Map());
  const paths = sampleOfDay(files);
  const wanted = paths.join('\n');
  useEffect(() => {
    let isShown = true;
    const handles: PosterHandle[] = [];
    const show = async (path: string) => {
      const key = posterCacheKey(path, 0, null);
      const known = posterCache.get(key);
      if (known && !(await isOfClip(desktopBridge(), known, path))) posterCache.delete(key);
      if (!isShown) return;
      const handle = queuePoster(key, path, path, 0, null, true);
      handles.push(handle);
      const url = await handle.promise;
      if (isShown && url) setPosters((known) => new Map(known).set(path, url));
    };
    for (const path of wanted.split('\n').filter(Boolean)) void show(path);
    return () => {
      isShown = false;
      // The next page's own come first.
      for (const handle of handles) handle.cancel();
    };
  }, [wanted]);
  return paths.map((path) => posters.get(path) ?? null);
};
