import type { FootageFile } from '../../../common/films/footage.ts';
import { isSource } from '../../../common/media/source.ts';
import type { FoundFilm } from '../../../common/projects/disk-store.ts';
import { whereAre, withSizes } from '../../media/offline-files.ts';
import type { ProjectStorage } from '../storage/project-storage.ts';

const withoutOthers = (films: FoundFilm[], wanted: FootageFile[]): FoundFilm[] => {
  const own = new Map(wanted.map((file) => [file.path, file]));
  const isOther = (file: FootageFile): boolean =>
    isSource(file, own.get(file.path) ?? {}) === false;
  const without = (files: FoundFilm['files']) => files?.filter((file) => !isOther(file));
  return films.flatMap((film) => {
    const { files, submittedFiles } = film;
    const known = [...(files ?? []), ...(submittedFiles ?? [])];
    if (!known.some(isOther)) return film;
    if (!known.some((file) => own.has(file.path) && !isOther(file))) return [];
    return {
      ...film,
      files: without(files),
      submittedFiles: without(submittedFiles),
      // It has looked at the others.
      dupScan: null,
    };
  });
};

/**
 * The owner's films that have some of these files. Another wedding's card may have lain in their places:
 * its films know nothing of them.
 */
export const findFilmsWith = async (
  storage: Pick<ProjectStorage, 'findFootage'>,
  files: FootageFile[],
  exceptKey?: string,
): Promise<FoundFilm[]> => {
  const paths = files.map(({ path }) => path);
  const films = paths.length > 0 ? await storage.findFootage(paths, exceptKey) : [];
  if (films.length === 0) return films;
  // What was just added has no size noted yet: it is the file that lies there.
  const found = await whereAre(paths.map((path) => ({ path }))).catch(() => []);
  return withoutOthers(films, withSizes(files, paths, found ?? []));
};
