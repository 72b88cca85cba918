import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { errorCode } from '../../common/coded-error.ts';
import { isRecord } from '../../common/record.ts';
import { textOf } from '../files/read-json.ts';

/** Looks through the records of all accounts for the names of files that were made for their films. */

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
  /** Of a page's entry. */
  key: string;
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

/** `least`: how long the shortest name is. Fails where a crash has cut a record off or emptied it. */
const contentsOf = (file: string, text: string, least: number): Contents => {
  const record = parsed(text);
  if (isRecord(record)) {
    const contents: Contents = { key: String(record.key), texts: [], chapters: [] };
    look(record, least, contents);
    return contents;
  }
  // What it named is known again once it is recovered.
  if (file.endsWith('.json')) throw new Error(`${file} is damaged`);
  // Somebody may still mend what was set aside.
  return { key: '', texts: [text], chapters: text.match(/[\w-]+/g) ?? [] };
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
export const namedNowhere = async (userData: string, names: string[]): Promise<Set<string>> => {
  const left = new Set(names);
  if (left.size === 0) return left;
  const namedIn = namesWithin(names);
  const least = Math.min(...names.map(({ length }) => length));
  const entries: { id: string; needed: string[] }[] = [];
  const chapters = new Set<string>();
  for (const file of await recordFiles(userData)) {
    const text = await readRecord(file);
    if (text === null) continue;
    const contents = contentsOf(file, text, least);
    if (NOTES.test(contents.key)) continue;
    const needed = namedIn(contents.texts.join('\n'));
    const id = CHAPTER.exec(contents.key)?.[1];
    if (id) {
      entries.push({ id, needed });
      continue;
    }
    for (const name of needed) left.delete(name);
    for (const chapter of contents.chapters) chapters.add(chapter);
  }
  for (const { id, needed } of entries)
    if (chapters.has(id)) for (const name of needed) left.delete(name);
  return left;
};
