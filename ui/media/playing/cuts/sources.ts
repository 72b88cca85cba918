import { createSingleFlight } from '../../../../common/single-flight.ts';
import { desktopBridge } from '../../../bridge.ts';
import { clipVersion } from '../../file-address.ts';
import { fileTurn } from '../../file-turn.ts';
import { ensureMediaProxy, findMedia } from '../../media-address.ts';
import { followReplaced, isReplaced } from '../../replaced-files.ts';

/** Where a source's pictures come from now. */
export interface Footage {
  url: string;
  /** Degrees to the right by which they are still to be turned: proxies lie as they were coded. */
  turned: number;
}

export interface Sources {
  /** Null while nobody knows; `onChange` tells once it is known, and when a proxy takes its place. */
  get(file: string): Footage | null;
  /** Makes proxies of these, one after another. */
  prepare(files: string[]): void;
  /** Makes one at once: the page cannot play the source itself. */
  ensure(file: string): Promise<void>;
  close(): void;
}

/** For development without any footage. */
export const NO_SOURCES: Sources = {
  get: () => null,
  prepare: () => {},
  ensure: async () => {},
  close: () => {},
};

const AT_ONCE = 2;

/** Of a source in whose place another file lies, nothing is shown: at this address there is no picture. */
const NO_PICTURE: Footage = { url: 'about:blank', turned: 0 };

export const createSources = (onChange: (file: string) => void): Sources => {
  const known = new Map<string, Footage>();
  const learning = createSingleFlight<void>();
  const waiting = new Set<string>();
  let workers = 0;

  const learn = (file: string, hasProxy = false): Promise<void> =>
    learning.run(`${hasProxy} ${file}`, async () => {
      const found = await findMedia(file);
      if (!found || known.get(file)?.url === found.url) return;
      const { url, isProxy } = found;
      known.set(file, { url, turned: isProxy ? await fileTurn(file) : 0 });
      onChange(file);
    });

  const ensure = async (file: string): Promise<void> => {
    if (isReplaced(file)) return;
    const version = await clipVersion(desktopBridge(), file);
    const { url } = known.get(file) ?? {};
    // Its proxy plays already, or another file lies there since: whose that is, the next look tells.
    if (url && !(version && url.endsWith(version))) return;
    if (await ensureMediaProxy(file)) await learn(file, true);
  };

  const work = async (): Promise<void> => {
    workers += 1;
    for (const file of waiting) {
      waiting.delete(file);
      await ensure(file);
    }
    workers -= 1;
  };

  return {
    get: (file) => {
      if (isReplaced(file)) return NO_PICTURE;
      const footage = known.get(file);
      if (!footage && file) void learn(file);
      return footage ?? null;
    },
    prepare: (files) => {
      for (const file of files) if (file) waiting.add(file);
      while (workers < AT_ONCE && workers < waiting.size) void work();
    },
    ensure,
    close: followReplaced((file) => {
      // Its user may want the one that lies there now.
      known.delete(file);
      onChange(file);
    }),
  };
};
