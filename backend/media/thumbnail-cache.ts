import { createHash } from 'node:crypto';
import { existsSync, renameSync, type Stats } from 'node:fs';
import { lstat, mkdir, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import type { HandRotation } from '../../common/bridge/media.ts';
import { type Run, run } from '../run.ts';
import { lookAtFile } from '../tools/drive-lines.ts';
import { readMp4BrightColours } from './mp4-header.ts';

const GIB = 1024 ** 3;
const HOUR = 3_600_000;
const LIMITS = { maxBytes: 2 * GIB, targetBytes: 1.5 * GIB, minAgeMs: 7 * 24 * HOUR };

const FOLDER_NAME = /^[\da-f]{32}$/;
/** The pictures, and what is left of one whose making was cut off. */
const FILE_NAME =
  /^(poster(_\d+)?\.jpg|sprite\.jpg|meta\.json|source\.txt|[\da-f-]{36}\.part\.\w+)$/;

interface Group {
  folder: string;
  files: string[];
  bytes: number;
  lastUse: number;
}

export type ThumbnailCache = ReturnType<typeof createThumbnailCache>;

/** Keeps the folder of posters and filmstrips small without taking what was used of late. */
export const createThumbnailCache = (
  root: string,
  { maxBytes, targetBytes, minAgeMs } = LIMITS,
) => {
  const lastUses = new Map<string, number>();
  let isPruning = false;

  const isRecent = (lastUse: number | undefined): boolean =>
    lastUse !== undefined && Date.now() - lastUse < minAgeMs;

  /** Marks a picture's folder as used; on the disk too, at most once an hour. */
  const touch = (file: string): void => {
    const [name = '', ...inside] = relative(root, file).split(sep);
    if (!FOLDER_NAME.test(name) || inside.length > 1) return;
    const folder = join(root, name);
    const now = new Date();
    const previous = lastUses.get(folder);
    lastUses.set(folder, now.getTime());
    if (previous === undefined || now.getTime() - previous > HOUR)
      utimes(folder, now, now).catch(() => {});
  };

  const readGroup = async (folder: string): Promise<Group> => {
    const group: Group = {
      folder,
      files: [],
      bytes: 0,
      lastUse: Math.max((await lstat(folder)).mtimeMs, lastUses.get(folder) ?? 0),
    };
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      if (!entry.isFile() || !FILE_NAME.test(entry.name)) continue;
      const file = join(folder, entry.name);
      const { size, mtimeMs } = await lstat(file);
      group.files.push(file);
      group.bytes += size;
      group.lastUse = Math.max(group.lastUse, mtimeMs);
    }
    return group;
  };

  const deleteOldest = async (): Promise<void> => {
    if (!(await lstat(root)).isDirectory()) return;
    const groups: Group[] = [];
    for (const entry of await readdir(root, { withFileTypes: true }))
      if (entry.isDirectory() && FOLDER_NAME.test(entry.name))
        groups.push(await readGroup(join(root, entry.name)));
    let total = groups.reduce((sum, group) => sum + group.bytes, 0);
    if (total <= maxBytes) return;
    groups.sort((one, other) => one.lastUse - other.lastUse);
    for (const { folder, files, bytes, lastUse } of groups) {
      if (total <= targetBytes) return;
      if (isRecent(lastUse)) continue;
      for (const file of files) {
        if (isRecent(lastUses.get(folder))) break;
        await rm(file, { force: true }).catch(() => {});
      }
      total -= bytes;
    }
  };

  const prune = async (): Promise<void> => {
    if (isPruning) return;
    isPruning = true;
    await deleteOldest().catch(() => {});
    isPruning = false;
  };

  return { root, touch, prune };
};

const caches = new Map<string, ThumbnailCache>();

/** The one cache of a run's user-data folder. */
export const thumbnailCacheOf = ({ folders }: Run = run): ThumbnailCache => {
  const root = join(folders.userData, 'filmstrip_cache');
  const cache = caches.get(root) ?? createThumbnailCache(root);
  caches.set(root, cache);
  return cache;
};

const md5 = (text: string): string => createHash('md5').update(text).digest('hex');

/**
 * The folder of one source's pictures. A rotation set by hand, 0 included, has a folder of its own:
 * without one the pictures follow the rotation that the file itself tells.
 */
export const filmstripCachePath = (
  filePath: string,
  rotation: HandRotation | undefined = null,
  { root }: ThumbnailCache = thumbnailCacheOf(),
): string => {
  if (rotation !== null) return join(root, md5(`${filePath}:rot${Number(rotation) || 0}`));
  const folder = join(root, md5(filePath));
  const older = join(root, md5(`${filePath}:auto`));
  if (!existsSync(folder) && existsSync(older)) {
    try {
      renameSync(older, folder);
    } catch {}
  }
  return folder;
};

const ROTATIONS: HandRotation[] = [null, 0, 90, 180, 270];

/** Tells which file's pictures lie in a folder. */
const NOTE = 'source.txt';

const noteOf = ({ size, mtimeMs }: Stats): string => `${size} ${mtimeMs}`;

/** What the folders' notes tell, as far as they were read: thousands of clips may be away. */
const sizes = new Map<string, number | null>();

/** How large the file was whose pictures are kept for a path; null where nothing tells. */
export const picturedSize = async (
  filePath: string,
  { root }: ThumbnailCache,
): Promise<number | null> => {
  const folder = join(root, md5(filePath));
  if (!sizes.has(folder)) {
    const note = await readFile(join(folder, NOTE), 'utf8').catch(() => '');
    sizes.set(folder, Number.parseInt(note, 10) || null);
  }
  return sizes.get(folder) ?? null;
};

/** Older versions noted nothing, and their pictures of a phone's bright colours are grey. */
const areGrey = async (filePath: string, names: string[]): Promise<boolean> =>
  names.length > 0 &&
  !names.includes(NOTE) &&
  (await readMp4BrightColours(filePath).catch(() => null)) !== null;

/**
 * Cameras begin their names anew on an emptied card: pictures of another file than the one that now lies
 * at their path show another wedding.
 */
export const forgetOthersPictures = async (
  filePath: string,
  cache: ThumbnailCache,
): Promise<void> => {
  const found = await lookAtFile(filePath).catch(() => null);
  if (!found) return;
  // Older versions noted nothing: what was made before the file came is another's.
  const since = Math.max(found.mtimeMs, found.ctimeMs);
  for (const rotation of ROTATIONS) {
    const folder = filmstripCachePath(filePath, rotation, cache);
    const names = await readdir(folder).catch((): string[] => []);
    const note = names.includes(NOTE) && (await readFile(join(folder, NOTE), 'utf8'));
    if (note === noteOf(found)) continue;
    const areAllOld = Boolean(note) || (await areGrey(filePath, names));
    for (const name of names) {
      const picture = join(folder, name);
      const madeAt = (await lstat(picture).catch(() => null))?.mtimeMs ?? 0;
      if (areAllOld || madeAt < since) await rm(picture, { force: true });
    }
    sizes.delete(folder);
  }
};

/** Before a picture is made in the folder, which may still have those of the file that lay there before. */
export const notePictures = async (
  filePath: string,
  folder: string,
  cache: ThumbnailCache,
): Promise<void> => {
  await forgetOthersPictures(filePath, cache);
  await mkdir(folder, { recursive: true });
  const found = await lookAtFile(filePath);
  await writeFile(join(folder, NOTE), noteOf(found));
  sizes.set(folder, found.size);
};
