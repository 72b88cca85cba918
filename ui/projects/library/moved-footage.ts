import type { FootageFile } from '../../../common/films/footage.ts';
import { isSource } from '../../../common/media/source.ts';

/** Footage that was found elsewhere in one film, for all others of its wedding. */

/** The files remember where they were. */
export const noteMoved = (
  files: FootageFile[],
  moved: ReadonlyMap<string, string>,
  movedAt = Date.now(),
): FootageFile[] => {
  const before = new Map([...moved].map(([from, to]) => [to, from]));
  return files.map((file) => {
    const from = before.get(file.path);
    if (from === undefined) return file;
    const earlierPaths = new Set([...(file.earlierPaths ?? []), from]);
    earlierPaths.delete(file.path);
    return { ...file, earlierPaths: [...earlierPaths], movedAt };
  });
};

const timeOf = ({ movedAt = 0 }: FootageFile): number => movedAt;

/**
 * `found` is the file itself, which lay there once. Cameras name the clips of every card alike, and
 * the next card has others at the same place: the files tell them apart.
 */
const isMoved = (file: FootageFile, found: FootageFile | undefined): found is FootageFile =>
  found !== undefined && timeOf(found) > timeOf(file) && isSource(file, found) !== false;

/** The files that lay at a path once, by that path. */
const movedFrom = (files: FootageFile[]): Map<string, FootageFile> => {
  const latest = new Map<string, FootageFile>();
  for (const file of files)
    for (const path of file.earlierPaths ?? []) {
      const known = latest.get(path);
      if (!known || timeOf(known) < timeOf(file)) latest.set(path, file);
    }
  return latest;
};

/** Where files lie now, by where they lay once. */
export const movesOf = (files: FootageFile[]): Map<string, string> =>
  new Map([...movedFrom(files)].map(([from, { path }]) => [from, path]));

/** Where a film's files lie now that another film has found, by where they are for it. */
export const foundSince = (files: FootageFile[], shared: FootageFile[]): Map<string, string> => {
  const from = movedFrom(shared);
  const moved = new Map<string, string>();
  if (from.size === 0) return moved;
  const present = new Set(files.map(({ path }) => path));
  for (const file of files) {
    const found = from.get(file.path);
    if (isMoved(file, found) && !present.has(found.path)) moved.set(file.path, found.path);
  }
  return moved;
};

/** Each file once: some films may still have it where it was. */
export const withoutMoved = (files: FootageFile[]): FootageFile[] => {
  const from = movedFrom(files);
  return from.size > 0 ? files.filter((file) => !isMoved(file, from.get(file.path))) : files;
};

/** Where clips lay that a film has no more: another one of its wedding may still call them by that. */
export const earlierPlacesOf = (before: FootageFile[], now: FootageFile[]): string[] => {
  const left = new Set(now.map(({ path }) => path));
  return before.flatMap(({ path, earlierPaths = [] }) => (left.has(path) ? [] : earlierPaths));
};
