import { desktopBridge } from '../../bridge.ts';
import { requestPoster } from './poster-cache.ts';

const posters = new Map<string, Promise<string | null>>();

/** The address of a clip's start poster, asked for once for the life of the page. */
export const filmstripPoster = (path: string, clipId: string): Promise<string | null> => {
  const known = posters.get(path);
  if (known) return known;
  const poster = requestPoster(desktopBridge(), path, clipId).catch(() => null);
  posters.set(path, poster);
  return poster;
};
