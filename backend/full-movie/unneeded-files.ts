import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { HELD_FILMS } from './held-films.ts';

/**
 * What is made for a film lies under a name of its own, which the project's record holds for as long as it
 * needs it. What no record names any more goes: an hour of sound takes a gigabyte, and so do a film's rounds.
 */

const namesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => []);

const BACKUP = '.bak';

/** All records of all accounts; of a removed one the backup alone may be left. */
const recordFiles = async (userData: string): Promise<string[]> => {
  const stores = join(userData, 'project-store');
  const owners = await namesIn(stores);
  const folders = [
    join(userData, 'saved_projects'),
    join(userData, 'veloran_projects'),
    ...owners.flatMap((owner) => ['state', 'projects'].map((part) => join(stores, owner, part))),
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

const WORD = /^[\w-]+$/;

/**
 * Answers which of the names stand in a record, in a path or by themselves. It is gone through once for
 * all of them, and only its long words are looked at: a start reads the records of a thousand films.
 */
const namesWithin = (names: string[]) => {
  const words = new Set(names.filter((name) => WORD.test(name)));
  const others = names.filter((name) => !words.has(name));
  const shortest = [...words].reduce((least, { length }) => Math.min(least, length), 64);
  const longWords = new RegExp(`[\\w-]{${shortest},}`, 'g');
  return (record: string): string[] => [
    ...(record.match(longWords) ?? []).filter((word) => words.has(word)),
    ...others.filter((name) => record.includes(name)),
  ];
};
/** They need no film: which round was looked at last, and how long a couple's is. */
const NOTES = /^\{"key":"tovix\.veloran\.(?:crm|dockRound)\b/;
/** What was worked on last in a chapter stays behind when its movie is removed. */
const CHAPTER = /^\{"key":"tovix\.veloran\.flow\.v2\.chapter\.([\w-]+)/;
const CHAPTERS_OF_MOVIE = /"chapterStorageId\\?":\\?"([\w-]+)/g;

/** Those of the names that stand in no record. Fails where a record cannot be read: it may need them all. */
const unnamed = async (userData: string, names: string[]): Promise<Set<string>> => {
  const left = new Set(names);
  const namedIn = namesWithin(names);
  const chapters: { id: string; needed: string[] }[] = [];
  const known = new Set<string>();
  for (const file of left.size > 0 ? await recordFiles(userData) : []) {
    const record = await readFile(file, 'latin1').catch((error: NodeJS.ErrnoException) => {
      // It was replaced or removed meanwhile.
      if (error.code === 'ENOENT') return '{}';
      throw error;
    });
    // A crash cut it off or emptied it: what it named is known again once it is recovered.
    if (file.endsWith('.json') && !record.trimEnd().endsWith('}'))
      throw new Error(`${file} is damaged`);
    if (NOTES.test(record)) continue;
    const needed = namedIn(record);
    const id = CHAPTER.exec(record)?.[1];
    if (id) chapters.push({ id, needed });
    else {
      for (const name of needed) left.delete(name);
      for (const [, chapter = ''] of record.matchAll(CHAPTERS_OF_MOVIE)) known.add(chapter);
    }
  }
  for (const { id, needed } of chapters)
    if (known.has(id)) for (const name of needed) left.delete(name);
  return left;
};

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
