/*
 * Keeps a section list as JSON in the project storage, under a key scoped to the user. Reading
 * falls back to the default sections when nothing usable is stored, and writing replaces the whole
 * list.
 */
import type { Section } from '../../../../common/films/sections.ts';
import { createFilmKeys, POOL_SECTIONS_KEY } from '../../../film/keys.ts';
import { DEFAULT_SECTIONS } from '../../../film/model/default-sections.ts';
import { withSectionColor } from '../../../film/model/sections.ts';
import { tovixProjectStorage } from '../../../projects/storage/tovix-project-storage.ts';
import { getUserId } from '../../../service/session.ts';
import { readStored } from '../../../shared/stored-json.ts';

/** The section list of pools whose host has none. */
export interface OwnSections {
  read(): Section[];
  write(sections: Section[]): void;
}

const keys = createFilmKeys(tovixProjectStorage, getUserId);
/**
 * A function, so the key is worked out at each read and write instead of once when the module
 * loads.
 */
const ownKey = (): string => keys.userScopedKey(POOL_SECTIONS_KEY);

export const ownSections: OwnSections = {
  read: () => {
    const stored = readStored<Section[]>(tovixProjectStorage, ownKey());
    // An empty list counts as none: a read after write([]) gives the defaults.
    const isUsable = Array.isArray(stored) && stored.length > 0;
    return isUsable
      ? stored.map(withSectionColor)
      : DEFAULT_SECTIONS.map((known) => ({ ...known }));
  },
  write: (sections) => {
    try {
      tovixProjectStorage.setItem(ownKey(), JSON.stringify(sections));
    } catch {
      // The storage told the user.
    }
  },
};
