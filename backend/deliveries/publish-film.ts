import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { access, mkdir, open, rename } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { errorCode } from '../../common/coded-error.ts';
import { clearKilledWork, flushFile, withWorkFile, workPath } from '../files/publish.ts';
import type { Folders } from '../run.ts';
import { firstFree } from './free-names.ts';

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

/** Not every system does that. */
const flushFolder = async (path: string): Promise<void> => {
  const folder = await open(path).catch(() => null);
  await folder?.sync().catch(() => {});
  await folder?.close();
};

/** How Windows refuses to replace a film that a player still shows. */
const HELD = ['EPERM', 'EACCES', 'EBUSY'];

/** What took hours to make is not given up for that: it lies beside the one before then. */
const moveTo = async (work: string, target: string): Promise<string> => {
  try {
    await rename(work, target);
    return target;
  } catch (error) {
    if (!HELD.includes(errorCode(error) ?? '') || !existsSync(target)) throw error;
    const beside = firstFree(target, existsSync);
    await rename(work, beside);
    return beside;
  }
};

interface PublishedFilm<Made> {
  /** Where it lies. */
  path: string;
  made: Made;
}

/**
 * Makes a film where its user wants it. It is there once the disk has all of it:
 * the stick on which it is taken along is pulled out as soon as that is said.
 */
export const publishFilm = async <Made>(
  { userData }: UserFolders,
  target: string,
  make: (work: string) => Promise<Made>,
): Promise<PublishedFilm<Made>> => {
  const note = join(userData, NOTE);
  const own = notedIn(note);
  const folder = dirname(target);
  own.written.push(folder);
  write(note);
  try {
    await mkdir(folder, { recursive: true });
    return await withWorkFile(workPath(target), async (work) => {
      const made = await make(work);
      await flushFile(work);
      const path = await moveTo(work, target);
      await flushFolder(folder);
      return { path, made };
    });
  } finally {
    own.written.splice(own.written.indexOf(folder), 1);
    write(note);
    // Half a film lies on a stick that was pulled out. Nobody waits for a drive that does not answer.
    void isThere(folder).then((is) => {
      if (is) return;
      own.killed.push(folder);
      write(note);
    });
  }
};
