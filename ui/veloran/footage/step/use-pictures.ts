import { useEffect, useState } from 'react';
import type { FootageFile } from '../../../../common/films/footage.ts';
import { followFirstPoster } from '../../../media/posters/poster-queue.ts';
import { sampleOfDay } from '../day-sample.ts';

/** Posters of the day from its beginning to its end, for a strip; null for one that is being made. */
export const useFootagePictures = (files: FootageFile[]): (string | null)[] => {
  const [posters, setPosters] = useState<ReadonlyMap<string, string>>(new Map());
  const paths = sampleOfDay(files);
  const wanted = paths.join('\n');
  useEffect(() => {
    const stops = wanted
      .split('\n')
      .filter(Boolean)
      .map((path) =>
        followFirstPoster(path, true, (url) =>
          setPosters((known) => new Map(known).set(path, url)),
        ),
      );
    return () => {
      // The next page's own come first.
      for (const stop of stops) stop();
    };
  }, [wanted]);
  return paths.map((path) => posters.get(path) ?? null);
};
