import type { WrittenFilm } from '../../common/films/written-film.ts';

export const isWebAddress = (path: string | null | undefined): boolean =>
  /^https?:\/\//i.test(path ?? '');

/** A film's file on this computer; one that is being made has a "draft://" in its place. */
export const isLocalFilm = (path: string | null | undefined): path is string =>
  Boolean(path) && !path?.startsWith('draft://') && !isWebAddress(path);

/** The film of a saved project, if it is one of this computer: the last that was made for it. */
export const localFilmOf = (project: {
  id?: string;
  cloudJobId?: string | null;
  outputPath?: string | null;
  madeFilms?: Record<string, unknown>;
}): WrittenFilm | null => {
  const { id, cloudJobId, outputPath, madeFilms = {} } = project;
  if (!isLocalFilm(outputPath)) return null;
  const madeFor = [id, cloudJobId, ...Object.keys(madeFilms)].filter((one) => one != null);
  return { path: outputPath, madeFor };
};
