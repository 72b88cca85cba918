import { useEffect, useState } from 'react';
import type { FootageFile } from '../../../../common/films/footage.ts';
import { filmstripPoster } from '../../../media/posters/filmstrip-poster.ts';

const PICTURES = 24;

/** Taken evenly from the whole list. */
const sampleOf = (files: FootageFile[]): string[] => {
  const count = Math.min(PICTURES, files.length);
  return Array.from(
    { length: count },
    (_, index) => files[Math.floor((index * files.length) / count)]?.path ?? '',
  );
};

/** Posters of the day from its beginning to its end, for a strip; null for one that is being made. */
export const useFootagePictures = (files: FootageFile[]): (string | null)[] => {
  const [posters, setPosters] = useState<ReadonlyMap<string, string>>(new Map());
  const paths = sampleOf(files);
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
