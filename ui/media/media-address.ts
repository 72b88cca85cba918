import { createSingleFlight } from '../../common/single-flight.ts';
import { desktopBridge } from '../bridge.ts';
import { clipVersion, fileAddress } from './file-address.ts';
import { isReplaced } from './replaced-files.ts';

/** Where pages play a source: at its proxy as soon as one was made, else at the file itself. */

interface Proxy {
  path: string;
  /** Of the file that it was made of. */
  version: string | null;
}

const proxies = new Map<string, Proxy>();
const making = createSingleFlight<void>();

/** Cameras begin their names anew: the next card's clip may lie where another one's proxy was made. */
const proxyOf = async (file: string): Promise<string | null> => {
  const proxy = proxies.get(file);
  if (!proxy) return null;
  const version = await clipVersion(desktopBridge(), file);
  // One that is away still plays.
  if (version === null || version === proxy.version) return proxy.path;
  if (proxies.get(file) === proxy) proxies.delete(file);
  return null;
};

interface MediaAddress {
  url: string;
  isProxy: boolean;
}

/** Null where there is nothing to play. */
export const findMedia = async (file: string): Promise<MediaAddress | null> => {
  const proxy = await proxyOf(file);
  const target = isReplaced(file) ? '' : (proxy ?? file);
  const url = target && (await fileAddress(target));
  return url ? { url, isProxy: proxy !== null } : null;
};

export const resolveMediaUrl = async (file: string): Promise<string | null> =>
  (await findMedia(file))?.url ?? null;

/** For a source that the page cannot play; answers whether it has one. One that fails can be asked for again. */
export const ensureMediaProxy = async (file: string): Promise<boolean> => {
  if (!file) return false;
  if (await proxyOf(file)) return true;
  await making.run(file, async () => {
    const version = await clipVersion(desktopBridge(), file);
    const made = await desktopBridge()
      ?.makeProxy(file)
      .catch(() => null);
    if (made?.ok) proxies.set(file, { path: made.proxyPath, version });
  });
  return proxies.has(file);
};
