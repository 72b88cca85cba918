import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { access } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { clearKilledWork, publishFile } from '../files/publish.ts';
import type { Folders } from '../run.ts';

const isThere = (folder: string): Promise<boolean> =>
  access(folder).then(
    () => true,
    () => false,
  );

type UserFolders = Pick<Folders, 'userData'>;

const NOTE = 'full-movie-export.txt';

interface Noted {
  /** The folder of each film that is being written. */
  written: string[];
  /** What a killed Tovix left there is still to go. */
  killed: string[];
}

/** By the notes that tell the next start of them. */
const noted = new Map<string, Noted>();

const notedIn = (note: string): Noted => {
  const known = noted.get(note) ?? { written: [], killed: [] };
  noted.set(note, known);
  return known;
};

const write = (note: string): void => {
  const { written, killed } = notedIn(note);
  const folders = new Set([...killed, ...written]);
  try {
    mkdirSync(dirname(note), { recursive: true });
    if (folders.size > 0) writeFileSync(note, [...folders].join('\n'));
    else rmSync(note, { force: true });
  } catch (error) {
    // The film may have room where it goes, though there is none here.
    console.error('[deliveries] half films may stay behind a kill:', error);
  }
};

/** A killed Tovix leaves half a film in its user's own folder: the next start takes it away. */
export const clearKilledFilms = async ({ userData }: UserFolders): Promise<void> => {
  const note = join(userData, NOTE);
  const own = notedIn(note);
  const found = existsSync(note) ? readFileSync(note, 'utf8').split('\n').filter(Boolean) : [];
  own.killed = found.filter((folder) => !own.written.includes(folder));
  for (const folder of own.killed) {
    // A drive across a network may take its time to answer.
    if (!(await isThere(folder))) continue;
    await clearKilledWork(folder);
    own.killed = own.killed.filter((other) => other !== folder);
  }
  // The drives of the others may come back.
  write(note);
};

/**
 * Makes a film where its user wants it. It is there once the disk has all of it: the stick on which it is
 * taken along is pulled out as soon as that is said.
 */
export const publishFilm = async <T>(
  { userData }: UserFolders,
  target: string,
  make: (work: string) => Promise<T>,
): Promise<T> => {
  const note = join(userData, NOTE);
  const { written } = notedIn(note);
  const folder = dirname(target);
  written.push(folder);
  write(note);
  try {
    return await publishFile(target, make, { flush: true });
  } finally {
    written.splice(written.indexOf(folder), 1);
    write(note);
  }
};
