import { type Product, readProduct, storedProduct } from './product-names.ts';

const RESUME_KEY = 'tovix.resume.product.v1';
const MOVIE_KEY = 'tovix.resume.movie.v1';

/** What a page goes on with once it is loaded anew. */
export interface Shown {
  product: Product;
  movieId?: string;
}

/** For a page that is left: reloaded by its user, it goes on with what it shows. */
export const stayOn = ({ product, movieId }: Shown): void => {
  try {
    if (sessionStorage.getItem(RESUME_KEY)) return;
    sessionStorage.setItem(RESUME_KEY, storedProduct(product));
    if (movieId) sessionStorage.setItem(MOVIE_KEY, movieId);
  } catch {
    // The next page begins with an empty film; this one is among the projects.
  }
};

const SHOWN_KEY = 'tovix.shown.v1';

/** A page that crashes cannot say any more what it showed: that is written down while it lives. */
export const noteShown = (shown: Shown | null): void => {
  try {
    if (shown) sessionStorage.setItem(SHOWN_KEY, JSON.stringify(shown));
    else sessionStorage.removeItem(SHOWN_KEY);
  } catch {
    // After a crash the next page begins with an empty film.
  }
};

const goOnAfterCrash = (): void => {
  try {
    const shown: Shown | null = JSON.parse(sessionStorage.getItem(SHOWN_KEY) ?? 'null');
    if (shown) stayOn(shown);
  } catch {
    // What nobody can read is nothing to go on with.
  }
  noteShown(null);
};
goOnAfterCrash();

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
