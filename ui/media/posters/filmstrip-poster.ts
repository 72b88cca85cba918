import { createMemory } from '../../../common/memory.ts';
import { desktopBridge } from '../../bridge.ts';
import { clipVersion, requestPoster } from './poster-cache.ts';

const posters = createMemory<string | null>({ isKept: Boolean });

/** The address of a clip's start poster, made once for the life of the page. */
export const filmstripPoster = async (path: string, clipId: string): Promise<string | null> => {
  const bridge = desktopBridge();
  const version = await clipVersion(bridge, path);
  return posters(JSON.stringify([path, version]), () =>
    requestPoster(bridge, path, clipId).catch(() => null),
  );
};
