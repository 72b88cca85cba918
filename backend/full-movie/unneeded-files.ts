import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { join, parse } from 'node:path';

/**
 * What is made for a full movie lies under a name of its own, which the project's record holds for as long
 * as it needs it. What no record names any more goes: an hour of sound takes a gigabyte.
 */

const namesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => []);

const BACKUP = '.bak';

/** All records of all accounts; of a removed one the backup alone may be left. */
const recordFiles = async (userData: string): Promise<string[]> => {
  const stores = join(userData, 'project-store');
  const owners = await namesIn(stores);
  const folders = [
    join(userData, 'saved_projects'),
    ...owners.map((owner) => join(stores, owner, 'state')),
  ];
  const files: string[] = [];
  for (const folder of folders) {
    const names = await namesIn(folder);
    const own = new Set(names);
    for (const name of names)
      if (!name.endsWith(BACKUP) || own.has(name.slice(0, -BACKUP.length)))
        files.push(join(folder, name));
  }
  return files;
};

/** Those of the names that stand in no record. Fails where a record cannot be read: it may need them all. */
const unnamed = async (userData: string, names: string[]): Promise<Set<string>> => {
  const left = new Set(names);
  for (const file of left.size > 0 ? await recordFiles(userData) : []) {
    const record = await readFile(file).catch((error: NodeJS.ErrnoException) => {
      // It was replaced or removed meanwhile.
      if (error.code === 'ENOENT') return Buffer.alloc(0);
      throw error;
    });
    for (const name of left) if (record.includes(name)) left.delete(name);
  }
  return left;
};

/** At a start, when no page works with what its record does not name yet. */
export const clearAtStart = async (userData: string): Promise<void> => {
  // What killed renders left: the next one of their kind may never come.
  for (const work of ['ceremony-hd', 'studio-export'])
    await rm(join(userData, work), { recursive: true, force: true });
  await clearUnneeded({ userData, folders: ['live-chapters', 'ceremony-recorders', 'zaze_cache'] });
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
    for (const entry of await namesIn(join(userData, folder))) {
      const path = join(userData, folder, entry);
      const age = Date.now() - ((await stat(path).catch(() => null))?.mtimeMs ?? Date.now());
      if (age >= youngerMs && !isKept(path)) found.push({ path, name: parse(entry).name });
    }
  }
  const unneeded = await unnamed(
    userData,
    found.map(({ name }) => name),
  );
  for (const { path, name } of found)
    if (unneeded.has(name)) await rm(path, { recursive: true, force: true });
};
