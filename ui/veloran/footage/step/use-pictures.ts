import { useEffect, useState } from 'react';
import type { FootageFile } from '../../../../common/films/footage.ts';
import { queueFirstPoster } from '../../../media/posters/poster-queue.ts';
import { sampleOfDay } from '../day-sample.ts';

/** Posters of the day from its beginning to its end, for a strip; null for one that is being made. */
export const useFootagePictures = (files: FootageFile[]): (string | null)[] => {
  const [posters, setPosters] = useState<ReadonlyMap<string, string>>(new Map());
  const paths = sampleOfDay(files);
  const wanted = paths.join('\n');
  useEffect(() => {
    let isShown = true;
    const handles = wanted
      .split('\n')
      .filter(Boolean)
      .map((path) => {
        const handle = queueFirstPoster(path, true);
        void handle.promise.then((url) => {
          if (isShown && url) setPosters((known) => new Map(known).set(path, url));
        });
        return handle;
      });
    return () => {
      isShown = false;
      // The next page's own come first.
      for (const handle of handles) handle.cancel();
    };
  }, [wanted]);
  return paths.map((path) => posters.get(path) ?? null);
};
