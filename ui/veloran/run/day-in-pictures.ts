import { posterCache, posterCacheKey } from '../../media/posters/poster-cache.ts';
import { sampleOfDay } from '../footage/day-sample.ts';

/** Clips from all over the day by their posters, as far as these were made. */
export const dayInPictures = (files: { path: string }[]): string[] =>
  sampleOfDay(files)
    .map((path) => posterCache.get(posterCacheKey(path, 0, null)) ?? '')
    .filter(Boolean);
