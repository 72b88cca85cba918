import { useEffect, useState } from 'react';
import type { FootageFile } from '../../../../common/films/footage.ts';
import { filmstripPoster } from '../../../media/posters/filmstrip-poster.ts';
import { sampleOfDay } from '../day-sample.ts';

/** Posters of the day from its beginning to its end, for a strip; null for one that is being made. */
export const useFootagePictures = (files: FootageFile[]): (string | null)[] => {
  const [posters, setPosters] = useState<ReadonlyMap<string, string>>(new Map());
  const paths = sampleOfDay(files);
  const wanted = paths.join('\n');
  useEffect(() => {
    let isShown = true;
    for (const path of wanted.split('\n').filter(Boolean))
      void filmstripPoster(path, path).then((url) => {
        if (isShown && url) setPosters((known) => new Map(known).set(path, url));
      });
    return () => {
      isShown = false;
    };
  }, [wanted]);
  return paths.map((path) => posters.get(path) ?? null);
};
