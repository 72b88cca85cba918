import { existsSync, rmSync } from 'node:fs';
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { createMemory } from '../../common/memory.ts';

/** Lies beside a film that is made for an export only. */
const MARK = 'for-export';

/** Before its film is made: a killed Tovix cannot remove it any more. */
export const markForExport = async (outputDir: string): Promise<void> => {
  await mkdir(outputDir, { recursive: true });
  await writeFile(join(outputDir, MARK), '');
};

const cleared = createMemory<void>();

/** At the start: removes the films for exports that an earlier run has left. */
export const clearLeftExports = (folder: string): Promise<void> =>
  cleared(folder, async () => {
    const names = await readdir(folder).catch(() => []);
    const left = names
      .map((name) => join(folder, name))
      .filter((dir) => existsSync(join(dir, MARK)));
    await Promise.allSettled(left.map((dir) => rm(dir, { recursive: true, force: true })));
  });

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
