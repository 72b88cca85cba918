import type { FilmWishes } from '../../../common/films/wishes.ts';
import type { FilmPlace } from '../../film/place.ts';
import type { ProjectStorage, StorageWrites } from '../../projects/storage/project-storage.ts';
import { readStored } from '../../shared/stored-json.ts';

export interface Preferences {
  read(): FilmWishes;
  /** Keeps what a film was asked with. */
  noteSubmitted(jobId: string): void;
  /** Whether the film at hand was asked with other wishes. */
  haveChanged(): boolean;
}

const NO_WISHES: FilmWishes = { text: '', images: [] };

interface Parts {
  projectId: () => string;
  storage: ProjectStorage;
  writes: StorageWrites;
  keyOf: FilmPlace['keyOf'];
}

export const createPreferences = ({ projectId, storage, writes, ...place }: Parts): Preferences => {
  const keyOf = (ending = '') => `${place.keyOf(`tovix.preferences.v1.${projectId()}`)}${ending}`;
  const stored = (ending?: string): FilmWishes => ({
    ...NO_WISHES,
    ...readStored<Partial<FilmWishes>>(storage, keyOf(ending)),
  });

  return {
    read: () => stored(),
    noteSubmitted: (jobId) =>
      writes.setItem(
        keyOf(':submitted'),
        JSON.stringify({ ...stored(), jobId, speechResults: [] }),
      ),
    haveChanged: () => {
      const [now, submitted] = [stored(), stored(':submitted')];
      return (
        now.text !== submitted.text ||
        now.images.length !== submitted.images.length ||
        now.images.some(({ data }, index) => data !== submitted.images[index]?.data)
      );
    },
  };
};
