import { safeLocalStorage as storage } from '../shared/safe-local-storage.ts';

/** The movie that is being exported, for the next start: an export ends with its window. */

const KEY = 'tovix.fullMovie.exporting.v1';

export const markExport = (projectId: string): void => {
  try {
    storage?.setItem(KEY, projectId);
  } catch {
    // Without room for it nobody is told of the export; it goes on.
  }
};

export const unmarkExport = (projectId: string): void => {
  if (storage?.getItem(KEY) === projectId) storage.removeItem(KEY);
};

/** The movie whose export was cut off; each is told of once. */
export const takeExportMark = (): string | null => {
  const projectId = storage?.getItem(KEY) ?? null;
  if (projectId) storage?.removeItem(KEY);
  return projectId;
};
