import { createSingleFlight } from '../../common/single-flight.ts';
import { desktopBridge } from '../bridge.ts';
import { isReplaced } from './replaced-files.ts';

/** Where pages play a source: at its proxy as soon as one was made, else at the file itself. */

const proxies = new Map<string, string>();
const making = createSingleFlight<void>();

/** Null where there is nothing to play. */
export const resolveMediaUrl = async (file: string): Promise<string | null> => {
  const target = isReplaced(file) ? '' : (proxies.get(file) ?? file);
  const url = target
    ? await desktopBridge()
        ?.pathToFileUrl(target)
        .catch(() => null)
    : null;
  return url || null;
};

/** For a source that the page cannot play. One that fails can be asked for again. */
export const ensureMediaProxy = async (file: string): Promise<void> => {
  if (!file || proxies.has(file)) return;
  await making.run(file, async () => {
    const made = await desktopBridge()
      ?.makeProxy(file)
      .catch(() => null);
    if (made?.ok) proxies.set(file, made.proxyPath);
  });
};

export const hasMediaProxy = (file: string): boolean => proxies.has(file);
