/*
 * Joins newly added files to a list, one for each new path, and decides by the list's present
 * order where they go. A list already in name order is sorted again as a whole; otherwise the new
 * files are sorted among themselves and put behind it.
 */
import type { NamedFile } from './file-kinds.ts';

/**
 * Digits compare as numbers, so C2 comes before C10; case and accents make no difference.
 */
const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

export const compareByName = (a: NamedFile, b: NamedFile): number =>
  byName.compare(a.name || a.path || '', b.name || b.path || '');

const isInOrder = (files: NamedFile[]): boolean =>
  files.every((file, index) => {
    const next = files[index + 1];
    return !next || compareByName(file, next) <= 0;
  });

/** Adds the files that are new, without disturbing an order that was made by hand. */
export const mergeImportedFiles = <File extends NamedFile>(
  current: File[],
  added: File[],
): File[] => {
  const known = new Set(current.map((file) => file.path));
  const fresh = added.filter((file) => {
    if (known.has(file.path)) return false;
    // Noted at once, so a path that occurs twice in `added` enters once.
    known.add(file.path);
    return true;
  });
  if (!fresh.length) return current;
  if (!isInOrder(current)) return [...current, ...fresh.sort(compareByName)];
  return [...current, ...fresh].sort(compareByName);
};
