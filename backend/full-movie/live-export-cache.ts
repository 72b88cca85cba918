import { rmSync } from 'node:fs';
import { basename, dirname, resolve } from 'node:path';

/**
 * Live films that were rendered only to be exported, each in a folder of its own. Only what was
 * registered here can be deleted through it; a chapter's own films never are.
 */
export const createLiveExportCache = (folder: string) => {
  const owners = new Map<string, number>();

  const remove = (movie: string): void => {
    owners.delete(movie);
    rmSync(dirname(movie), { recursive: true, force: true });
  };

  return {
    /** The owner is the id of the page that asked for the film. */
    register: (owner: number, movie: string): void => {
      const path = resolve(movie);
      if (basename(path) !== 'live.mp4' || dirname(dirname(path)) !== resolve(folder))
        throw new Error('Invalid temporary Live export');
      owners.set(path, owner);
    },

    release: (owner: number, movie: unknown): boolean => {
      const path = typeof movie === 'string' ? resolve(movie) : '';
      if (owners.get(path) !== owner) return false;
      remove(path);
      return true;
    },

    releaseOwner: (owner: number): void => {
      for (const [movie, registered] of owners) if (registered === owner) remove(movie);
    },
  };
};
