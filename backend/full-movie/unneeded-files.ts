import { readdir, rm, stat } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { namedNowhere } from '../projects/named-in-records.ts';
import { HELD_FILMS } from './held-films.ts';

/**
 * What is made for a film lies under a name of its own, which the project's record holds for as long as it
 * needs it. What no record names any more goes: an hour of sound takes a gigabyte, and so do a film's rounds.
 */

/** At a start, when no page works with what its record does not name yet. */
export const clearAtStart = async (userData: string): Promise<void> => {
  // What killed renders left: the next one of their kind may never come.
  for (const work of ['ceremony-hd', 'studio-export', HELD_FILMS])
    await rm(join(userData, work), { recursive: true, force: true });
  const movies = ['live-chapters', 'ceremony-recorders', 'zaze_cache'];
  const folders = [...movies, 'veloran-drafts', 'veloran-music', 'projects/reels'];
  await clearUnneeded({ userData, folders });
};

interface Clearing {
  userData: string;
  /** Within the user's data. */
  folders: string[];
  isKept?: (path: string) => boolean;
  /** What was made in this time may not have come into its record yet. */
  youngerMs?: number;
}

export const clearUnneeded = async (clearing: Clearing): Promise<void> => {
  const { userData, folders, isKept = () => false, youngerMs = 0 } = clearing;
  const found: { path: string; name: string }[] = [];
  for (const folder of folders) {
    for (const entry of await readdir(join(userData, folder)).catch(() => [])) {
      const path = join(userData, folder, entry);
      const age = Date.now() - ((await stat(path).catch(() => null))?.mtimeMs ?? Date.now());
      if (age >= youngerMs && !isKept(path)) found.push({ path, name: parse(entry).name });
    }
  }
  const unneeded = await namedNowhere(
    userData,
    found.map(({ name }) => name),
  );
  for (const { path, name } of found)
    if (unneeded.has(name)) await rm(path, { recursive: true, force: true });
};
