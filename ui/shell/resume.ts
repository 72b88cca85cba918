import { type Product, readProduct, storedProduct } from './product-names.ts';

const RESUME_KEY = 'tovix.resume.product.v1';

let resumed: Product | null | undefined;

const takeStored = (): Product | null => {
  try {
    const stored = sessionStorage.getItem(RESUME_KEY);
    sessionStorage.removeItem(RESUME_KEY);
    return readProduct(stored);
  } catch {
    return null;
  }
};

/** The product whose project the page was reloaded for; the same answer for the whole page load. */
export const readResumeProduct = (): Product | null => {
  if (resumed === undefined) resumed = takeStored();
  return resumed;
};

const MOVIE_KEY = 'tovix.resume.movie.v1';

/** The full movie that the page showed when its user reloaded it. */
export const takeResumeMovie = (): string | null => {
  try {
    const id = sessionStorage.getItem(MOVIE_KEY);
    sessionStorage.removeItem(MOVIE_KEY);
    return id;
  } catch {
    return null;
  }
};

/** For a page that is left: reloaded by its user, it goes on with what it shows. */
export const stayOn = (product: Product, movieId?: string): void => {
  try {
    if (sessionStorage.getItem(RESUME_KEY)) return;
    sessionStorage.setItem(RESUME_KEY, storedProduct(product));
    if (movieId) sessionStorage.setItem(MOVIE_KEY, movieId);
  } catch {
    // The next page begins with an empty film; this one is among the projects.
  }
};
