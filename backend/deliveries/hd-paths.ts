import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type DeliveryMetadata, deliveryName } from '../../common/delivery-name.ts';
import type { WrittenFilm } from '../../common/films/written-film.ts';
import { isRecord } from '../../common/record.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { readJson } from '../files/read-json.ts';
import { usableCachedMovie } from '../renders/timeline-cache.ts';
import type { Folders } from '../run.ts';
import { firstFree } from './free-names.ts';
import { isFilmThere, noteFilm } from './written-films.ts';

/** Where the HD versions of cloud films are put. */
export const hdFolder = ({ downloads }: Pick<Folders, 'downloads'>): string =>
  join(downloads, 'Tovix — highlights');

/** A map, since an id may be any word, such as `constructor`. */
const readRegistry = (file: string): Map<string, string> => {
  try {
    const stored = readJson(file);
    const entries = isRecord(stored) ? Object.entries(stored) : [];
    return new Map(
      entries.filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
    );
  } catch {
    return new Map();
  }
};

type UserFolders = Pick<Folders, 'userData'>;

const registryOf = ({ userData }: UserFolders): string => join(userData, 'delivery-names.json');

const madeFilmsOf = ({ userData }: UserFolders): string => join(userData, 'made-hd-films.json');

/** The paths of all HD films that were ever there. */
const readMadeFilms = (folders: UserFolders): Set<string> => {
  const file = madeFilmsOf(folders);
  const stored = readJson(file);
  if (Array.isArray(stored)) return new Set(stored.map(String));
  // Versions without this list made every film that they had a path for.
  const made = new Set(readRegistry(registryOf(folders)).values());
  atomicWrite(file, JSON.stringify([...made]));
  return made;
};

/** Remembers that an HD film was there, for the time when its user has put it elsewhere. */
const noteMade = (folders: UserFolders, film: string): void => {
  const made = readMadeFilms(folders);
  if (!made.has(film)) atomicWrite(madeFilmsOf(folders), JSON.stringify([...made.add(film)]));
};

/** Of an HD film that was just written, with the clips that it was made of. */
export const noteHdFilm = async (
  folders: UserFolders,
  film: string,
  clips: string[] = [],
): Promise<void> => {
  try {
    noteMade(folders, film);
  } catch (error) {
    // It may have taken the last room on the disk, and is there all the same.
    console.error('[deliveries] an HD film was not noted:', error);
  }
  const own = [...readRegistry(registryOf(folders))].find(([, path]) => path === film);
  await noteFilm(folders, film, { madeFor: own?.[0], sources: clips });
};

interface HdFilm
  extends Pick<DeliveryMetadata, 'weddingDate' | 'projectName'>,
    Pick<WrittenFilm, 'sources'> {
  jobId: string;
}

/**
 * The one path of a cloud film's HD version: chosen once, and no other film's, unless its user has put
 * another there since. Nothing waits in here, so that no other request writes the registry meanwhile.
 */
const hdPathOf = (
  folders: Pick<Folders, 'downloads' | 'userData'>,
  { id, weddingDate, projectName }: Omit<HdFilm, 'jobId' | 'sources'> & { id: string },
  taken?: string,
): string => {
  const file = registryOf(folders);
  const registry = readRegistry(file);
  const known = registry.get(id);
  if (known && known !== taken) return known;
  // It would take the path for that of an older version's film.
  const made = readMadeFilms(folders);

  const folder = hdFolder(folders);
  const old = join(folder, `highlight_HD_${id}.mp4`);
  const name = deliveryName({ weddingDate, projectName, label: 'Highlights' });
  const promised = new Set(registry.values());
  const isTaken = (path: string) => promised.has(path) || existsSync(path);
  const isOld = old !== taken && existsSync(old);
  const path = isOld ? old : firstFree(join(folder, `${name}.mp4`), isTaken);
  atomicWrite(file, JSON.stringify(Object.fromEntries(registry.set(id, path))));
  if (taken && made.has(taken)) noteMade(folders, path);
  return path;
};

export const findHdFilm = async (
  folders: Pick<Folders, 'downloads' | 'userData'>,
  { jobId, sources, ...names }: HdFilm,
) => {
  const id = jobId.replace(/[^\w-]/g, '');
  if (!id) throw new Error('bad jobId');
  let outPath = hdPathOf(folders, { ...names, id });
  let exists = usableCachedMovie(outPath);
  if (exists && !(await isFilmThere(folders, { path: outPath, madeFor: [id], sources }))) {
    outPath = hdPathOf(folders, { ...names, id }, outPath);
    exists = false;
  }
  if (exists) noteMade(folders, outPath);
  return { outPath, exists, wasMade: readMadeFilms(folders).has(outPath) };
};
