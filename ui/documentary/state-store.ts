import { tovixProjectStorage } from '../projects/storage/tovix-project-storage.ts';
import { safeLocalStorage } from '../shared/safe-local-storage.ts';
import { createDocumentaryStateStore } from './project-state.ts';

/** The page goes on while it writes, and reads at once what it has written. */
export const projectTexts: Pick<Storage, 'getItem' | 'setItem'> = {
  getItem: (key) => tovixProjectStorage.getItem(key),
  // The storage tells the user when it fails.
  setItem: (key, value) => void tovixProjectStorage.writeItem(key, value).catch(() => {}),
};

export const documentaryStateStore = createDocumentaryStateStore(safeLocalStorage, projectTexts);
