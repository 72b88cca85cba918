import { safeLocalStorage as storage } from '../shared/safe-local-storage.ts';

/** The movies that are being exported, for the next start: an export ends with its window. */

const KEY = 'tovix.fullMovie.exporting.v1';

/** The version before noted the one movie alone. */
const read = (): string[] => {
  const text = storage?.getItem(KEY) ?? '';
  return text.startsWith('[') ? JSON.parse(text) : text ? [text] : [];
};

const write = (projectIds: string[]): void => {
  try {
    if (projectIds.length > 0) storage?.setItem(KEY, JSON.stringify(projectIds));
    else storage?.removeItem(KEY);
  } catch {
    // Without room for it nobody is told of the export; it goes on.
  }
};

export const markExport = (projectId: string): void => write([...new Set([...read(), projectId])]);

export const unmarkExport = (projectId: string): void =>
  write(read().filter((marked) => marked !== projectId));

/** The movies whose exports were cut off; each is told of once. */
export const takeExportMarks = (isKept: (projectId: string) => boolean): string[] => {
  const marked = read();
  write(marked.filter(isKept));
  return marked.filter((projectId) => !isKept(projectId));
};
