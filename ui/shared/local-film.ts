export const isWebAddress = (path: string | null | undefined): boolean =>
  /^https?:\/\//i.test(path ?? '');

/** A film's file on this computer; one that is being made has a "draft://" in its place. */
export const isLocalFilm = (path: string | null | undefined): path is string =>
  Boolean(path) && !path?.startsWith('draft://') && !isWebAddress(path);
