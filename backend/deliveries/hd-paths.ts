import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type DeliveryMetadata, deliveryName } from '../../common/delivery-name.ts';
import { isRecord } from '../../common/record.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { readJson } from '../files/read-json.ts';
import type { Folders } from '../run.ts';
import { firstFree } from './free-names.ts';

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
export const noteHdFilm = (folders: UserFolders, film: string): void => {
  const made = readMadeFilms(folders);
  if (!made.has(film)) atomicWrite(madeFilmsOf(folders), JSON.stringify([...made.add(film)]));
};

export const wasHdFilmMade = (folders: UserFolders, film: string): boolean =>
  readMadeFilms(folders).has(film);

interface HdFilm extends Pick<DeliveryMetadata, 'weddingDate' | 'projectName'> {
  jobId: string;
}

/**
 * The one path of a cloud film's HD version: chosen once, and no other film's. Nothing waits in
 * here, so that no other request writes the registry meanwhile.
 */
export const hdPathOf = (
  folders: Pick<Folders, 'downloads' | 'userData'>,
  { jobId, weddingDate, projectName }: HdFilm,
): string => {
  const id = jobId.replace(/[^\w-]/g, '');
  if (!id) throw new Error('bad jobId');
  const file = registryOf(folders);
  const registry = readRegistry(file);
  const known = registry.get(id);
  if (known) return known;
  // It would take the path for that of an older version's film.
  readMadeFilms(folders);

  const folder = hdFolder(folders);
  const old = join(folder, `highlight_HD_${id}.mp4`);
  const name = deliveryName({ weddingDate, projectName, label: 'Highlights' });
  const promised = new Set(registry.values());
  const isTaken = (path: string) => promised.has(path) || existsSync(path);
  const path = existsSync(old) ? old : firstFree(join(folder, `${name}.mp4`), isTaken);
  atomicWrite(file, JSON.stringify(Object.fromEntries(registry.set(id, path))));
  return path;
};
