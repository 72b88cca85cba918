import { desktopBridge } from '../../bridge.ts';
import { loadPosterImage } from '../../media/posters/graded-poster.ts';
import { loadPoster, posterCache } from '../../media/posters/poster-cache.ts';
import { middleOf, type ShotPicture } from '../model/shot-picture.ts';

/** The picture that stands for a shot, with pixels that can be read; null when it has none. */
export const loadShotStill = async (shot: ShotPicture): Promise<HTMLImageElement | null> => {
  const { path, rotation } = shot;
  const request = { path, at: middleOf(shot), rotation };
  const url = path && (await loadPoster(posterCache, desktopBridge(), request));
  return url ? loadPosterImage(url) : null;
};
