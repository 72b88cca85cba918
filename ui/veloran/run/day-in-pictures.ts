import type { FootageFile } from '../../../common/films/footage.ts';
import { posterCache, posterCacheKey } from '../../media/posters/poster-cache.ts';

const MOST_PICTURES = 24;

/** Clips from all over the day by their posters, as far as these were made. */
export const dayInPictures = (files: Pick<FootageFile, 'path'>[]): string[] => {
  const count = Math.min(MOST_PICTURES, files.length);
  return Array.from({ length: count }, (_, place) => {
    const { path = '' } = files[Math.floor((place * files.length) / count)] ?? {};
    return posterCache.get(posterCacheKey(path, 0, null)) ?? '';
  }).filter(Boolean);
};
