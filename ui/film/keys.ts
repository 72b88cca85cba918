import { FLOW_KEY } from '../../common/projects/storage-keys.ts';
import type { BrowserStorage, StorageWrites } from '../projects/storage/project-storage.ts';

/** Where a film and what belongs to it are stored, for each account and each chapter apart. */

export const BOARD_LAYOUT_KEY = 'tovix.veloran.board.v1';
export const POOL_SECTIONS_KEY = 'tovix.veloran.poolSections.v1';
export const PROJECTS_KEY = 'tovix.veloran.projects.v1';

const ONCE_WITHOUT_OWNER = [FLOW_KEY, BOARD_LAYOUT_KEY, POOL_SECTIONS_KEY, PROJECTS_KEY];

type Storage = Pick<BrowserStorage, 'getItem' | 'setItem' | 'removeItem'> & { available: boolean };

const ownedKey = (key: string, owner: string): string => `${key}.${encodeURIComponent(owner)}`;

/** Earlier versions kept one film for all accounts: the first to sign in takes it over. */
const claimUnowned = (storage: Storage, owner: string): void => {
  for (const key of ONCE_WITHOUT_OWNER) {
    if (key === PROJECTS_KEY && storage.available) continue;
    const unowned = storage.getItem(key);
    if (unowned !== null && storage.getItem(ownedKey(key, owner)) === null)
      storage.setItem(ownedKey(key, owner), unowned);
    storage.removeItem(key);
  }
};

export interface FilmKeys {
  /** The key under which the account that is signed in keeps its own value. */
  userScopedKey(key: string): string;
}

/** Whoever claimed last; each chapter of a full movie has keys of its own. */
const claimedBy = new WeakMap<Storage, string>();

export const createFilmKeys = (storage: Storage, getUserId: () => string | null): FilmKeys => ({
  userScopedKey: (key) => {
    const owner = getUserId()?.trim();
    if (!owner) return `${key}.signed-out`;
    if (claimedBy.get(storage) !== owner) {
      claimedBy.set(storage, owner);
      claimUnowned(storage, owner);
    }
    return ownedKey(key, owner);
  },
});

/** What is kept for a project beside its film: the speech that it opens with, and its wishes. */
export const scriptKey = (projectId: string): string =>
  `tovix.veloran.documentary.script.v1.${projectId}`;
export const wishesKey = (projectId: string): string => `tovix.preferences.v1.${projectId}`;
/** Those that the last film was asked with. */
export const submittedKey = (wishes: string): string => `${wishes}:submitted`;

export const keysBesideFilm = ({ userScopedKey }: FilmKeys, projectId: string): string[] => {
  const wishes = userScopedKey(wishesKey(projectId));
  return [userScopedKey(scriptKey(projectId)), wishes, submittedKey(wishes)];
};

/**
 * With what is kept beside it: an earlier film may come under its id later, and would open with the speech of
 * the one that is gone.
 */
export const deleteFilm = (
  storage: Pick<StorageWrites, 'deleteProject' | 'removeItem'>,
  keys: FilmKeys,
  projectId: string,
): void => {
  storage.deleteProject(projectId);
  for (const key of keysBesideFilm(keys, projectId)) storage.removeItem(key);
};

/** A chapter of a full movie keeps its film apart from the highlights. */
export const chapterKey = (key: string, storageId: string): string => `${key}.chapter.${storageId}`;
