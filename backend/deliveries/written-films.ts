import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type FilmNote, isWrittenFilm, type WrittenFilm } from '../../common/films/written-film.ts';
import { type AskedFile, pathOfAsked } from '../../common/media/source.ts';
import { isRecord } from '../../common/record.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { readJson } from '../files/read-json.ts';
import { sizeOf } from '../files/size-of.ts';
import { newVersionsOf } from '../media/new-versions.ts';
import type { Folders } from '../run.ts';

type UserFolders = Pick<Folders, 'userData'>;

/** Holds the beginning of a film's index, which tells where each of its frames lies. */
const HEAD_BYTES = 65_536;

/** Null where no film lies. */
const markOf = async (path: string): Promise<string | null> => {
  const file = await open(path).catch(() => null);
  try {
    const found = await file?.stat();
    if (!file || !found?.isFile() || found.size === 0) return null;
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
    const head = createHash('sha256').update(buffer.subarray(0, bytesRead)).digest('hex');
    return `${found.size}:${head}`;
  } catch {
    return null;
  } finally {
    await file?.close();
  }
};

const fileOf = ({ userData }: UserFolders): string => join(userData, 'written-films.json');

/** By their paths. */
const readNotes = (folders: UserFolders): Map<string, FilmNote> => {
  try {
    const stored = readJson<Record<string, FilmNote>>(fileOf(folders));
    return new Map(isRecord(stored) ? Object.entries(stored) : []);
  } catch {
    return new Map();
  }
};

interface Origin {
  /** The id of its project or job, where a record remembers the film. */
  madeFor?: string;
  /** What it was made of, where that may be others' files one day. */
  sources?: string[];
}

const writeNote = (folders: UserFolders, path: string, note: FilmNote): void => {
  const notes = readNotes(folders).set(resolve(path), note);
  try {
    atomicWrite(fileOf(folders), JSON.stringify(Object.fromEntries(notes)));
  } catch (error) {
    // The film is there all the same.
    console.error('[deliveries] a film was not noted:', error);
  }
};

const LONGEST_WAIT_MS = 1000;

/**
 * Notes a film that was just written. Its user does not wait for the drives of its sources, which may
 * never answer: their sizes are noted once they are known.
 */
export const noteFilm = async (
  folders: UserFolders,
  path: string,
  { madeFor = '', sources = [] }: Origin = {},
): Promise<void> => {
  const mark = await markOf(path);
  if (mark === null) return;
  writeNote(folders, path, { madeFor, mark });
  const noteSizes = async () => {
    const sizes: number[] = [];
    // One after the other: each that does not answer keeps a thread that reads files.
    for (const source of sources) sizes.push(await sizeOf(source));
    const isNewest = readNotes(folders).get(resolve(path))?.mark === mark;
    if (isNewest) writeNote(folders, path, { madeFor, mark, sizes });
  };
  if (sources.length === 0) return;
  await Promise.race([noteSizes(), wait(LONGEST_WAIT_MS, undefined, { ref: false })]);
};

/**
 * Whether a film that was made of a source of that size is made of this one. While it is away, or another
 * wedding's lies in its place, what is noted of it decides; without a note nothing does.
 */
const isOfSource = async (
  folders: UserFolders,
  source: AskedFile,
  bytes: number,
): Promise<boolean> => {
  const there = await sizeOf(pathOfAsked(source));
  if (typeof source === 'string' || !source.bytes) return !there || there === bytes;
  const versions = newVersionsOf({ folders });
  const isOwn = (size: number) => size === source.bytes || versions.has(source, size);
  return isOwn(there) ? there === bytes : isOwn(bytes);
};

export const isFilmThere = async (folders: UserFolders, film: WrittenFilm): Promise<boolean> => {
  const mark = await markOf(film.path);
  const note = readNotes(folders).get(resolve(film.path));
  if (mark === null || !isWrittenFilm(film, note, mark)) return false;
  const { sources = [] } = film;
  if (note?.sizes?.length !== sources.length) return true;
  const areOwn = note.sizes.map(
    (size, at) => !size || isOfSource(folders, sources[at] ?? '', size),
  );
  return (await Promise.all(areOwn)).every(Boolean);
};

/** The last copy of a film that was written and still lies there. */
export const findCopy = async (folders: UserFolders, path: string): Promise<string | null> => {
  const mark = await markOf(path);
  for (const [copy, note] of [...readNotes(folders)].reverse())
    if (note.mark === mark && copy !== resolve(path) && (await markOf(copy)) === mark) return copy;
  return null;
};
