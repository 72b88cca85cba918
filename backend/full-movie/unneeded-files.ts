import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { errorCode } from '../../common/coded-error.ts';
import { isRecord } from '../../common/record.ts';
import { textOf } from '../files/read-json.ts';
import { HELD_FILMS } from './held-films.ts';

/**
 * What is made for a film lies under a name of its own, which the project's record holds for as long as it
 * needs it. What no record names any more goes: an hour of sound takes a gigabyte, and so do a film's rounds.
 */

/** Only a folder that does not exist is empty: one that cannot be read may hold all there is. */
const namesIn = async (folder: string): Promise<string[]> => {
  try {
    return await readdir(folder);
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return [];
    throw error;
  }
};

const BACKUP = '.bak';
const SET_ASIDE = '.damaged';

const recordFolders = async (userData: string): Promise<string[]> => {
  const stores = join(userData, 'project-store');
  const owners: string[] = [];
  // Systems leave files of their own in any folder that was looked into.
  for (const name of await namesIn(stores))
    if ((await stat(join(stores, name))).isDirectory()) owners.push(join(stores, name));
  return [
    join(userData, 'saved_projects'),
    join(userData, 'veloran_projects'),
    ...owners.flatMap((owner) => ['state', 'projects'].map((part) => join(owner, part))),
  ];
};

/** All records of all accounts; of a removed one the backup alone may be left. */
const recordFiles = async (userData: string): Promise<string[]> => {
  const files: string[] = [];
  for (const folder of await recordFolders(userData)) {
    const names = await namesIn(folder);
    const own = new Set(names);
    for (const name of names)
      if (!name.endsWith(BACKUP) || own.has(name.slice(0, -BACKUP.length)))
        files.push(join(folder, name));
  }
  return files;
};

const readRecord = async (file: string): Promise<string | null> => {
  try {
    return textOf(await readFile(file));
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error;
    // Whoever opened it meanwhile found it damaged; else it was removed.
    return file.endsWith(SET_ASIDE) ? null : readRecord(file + SET_ASIDE);
  }
};

const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
};

/** What stands in a record. */
interface Contents {
  /** Those that are long enough to hold a name. */
  texts: string[];
  /** Those of a movie. */
  chapters: string[];
}

/** Goes through a value, and through the JSON that a page keeps as a text: most of a film is numbers. */
const look = (value: unknown, least: number, contents: Contents): void => {
  if (typeof value === 'string') {
    const inner = value.startsWith('{') || value.startsWith('[') ? parsed(value) : null;
    if (inner !== null) look(inner, least, contents);
    else if (value.length >= least) contents.texts.push(value);
  } else if (Array.isArray(value)) {
    for (const item of value) if (typeof item !== 'number') look(item, least, contents);
  } else if (isRecord(value)) {
    for (const name in value) {
      if (name.length >= least) contents.texts.push(name);
      if (name === 'chapterStorageId') contents.chapters.push(String(value[name]));
      look(value[name], least, contents);
    }
  }
};

const WORD = /^[\w-]+$/;

/**
 * Answers which of the names stand in a text, in a path or by themselves. It is gone through once for
 * all of them, and only its long words are looked at: a start reads the records of a thousand films.
 */
const namesWithin = (names: string[]) => {
  const words = new Set(names.filter((name) => WORD.test(name)));
  const others = names.filter((name) => !words.has(name));
  const shortest = [...words].reduce((least, { length }) => Math.min(least, length), 64);
  const longWords = new RegExp(`[\\w-]{${shortest},}`, 'g');
  return (text: string): string[] => [
    ...(text.match(longWords) ?? []).filter((word) => words.has(word)),
    ...others.filter((name) => text.includes(name)),
  ];
};

/** They need no film: which round was looked at last, and how long a couple's is. */
const NOTES = /^tovix\.veloran\.(?:crm|dockRound)\b/;
/** What was worked on last in a chapter stays behind when its movie is removed. */
const CHAPTER = /^tovix\.veloran\.flow\.v2\.chapter\.([\w-]+)/;

/** Those of the names that stand in no record. Fails where a record cannot be read: it may need them all. */
const unnamed = async (userData: string, names: string[]): Promise<Set<string>> => {
  const left = new Set(names);
  const namedIn = namesWithin(names);
  const least = Math.min(...names.map(({ length }) => length));
  const chapters: { id: string; needed: string[] }[] = [];
  const known = new Set<string>();
  for (const file of left.size > 0 ? await recordFiles(userData) : []) {
    const text = await readRecord(file);
    if (text === null) continue;
    const record = parsed(text);
    let contents: Contents = { texts: [], chapters: [] };
    if (isRecord(record)) look(record, least, contents);
    // A crash cut it off or emptied it: what it named is known again once it is recovered.
    else if (file.endsWith('.json')) throw new Error(`${file} is damaged`);
    // Somebody may still mend what was set aside.
    else contents = { texts: [text], chapters: text.match(/[\w-]+/g) ?? [] };
    const key = isRecord(record) ? String(record.key) : '';
    if (NOTES.test(key)) continue;
    const needed = namedIn(contents.texts.join('\n'));
    const id = CHAPTER.exec(key)?.[1];
    if (id) chapters.push({ id, needed });
    else {
      for (const name of needed) left.delete(name);
      for (const chapter of contents.chapters) known.add(chapter);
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
