import { stat } from 'node:fs/promises';
import { linuxOpeners } from './linux/desktop.ts';
import { macosOpeners } from './macos/desktop.ts';
import type { Desktop } from './types.ts';
import { windowsOpeners } from './windows/desktop.ts';

/** What the desktop around the application does for it: open things, show where they lie. */

/** One system's programs for it; each answers the empty text, or why it failed. */
export interface Openers {
  open(target: string): Promise<string>;
  reveal(path: string): Promise<string>;
  quickLook?(path: string): Promise<string>;
}

const openersOf = (system: NodeJS.Platform): Openers => {
  if (system === 'darwin') return macosOpeners;
  return system === 'win32' ? windowsOpeners : linuxOpeners;
};

export const createDesktop = (system: NodeJS.Platform = process.platform): Desktop => {
  const { open, reveal, quickLook } = openersOf(system);
  return {
    openAddress: async (url) => {
      const failure = await open(url);
      if (failure) throw new Error(failure);
    },
    openPath: async (path) => {
      const exists = await stat(path).then(
        () => true,
        () => false,
      );
      return exists ? open(path) : 'The file does not exist';
    },
    revealPath: async (path) => {
      const failure = await reveal(path);
      if (failure) throw new Error(failure);
    },
    quickLook: async (path) => quickLook !== undefined && (await quickLook(path)) === '',
    userPresence: null,
  };
};
