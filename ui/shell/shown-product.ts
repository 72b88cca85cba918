import { useOpenFilm } from './open-film.ts';
import { useProduct } from './product.ts';
import { noteShown, type Shown, stayOn } from './resume.ts';
import { useOpenMovie } from './shown-movie.ts';

/** Null: there is nothing in it yet. */
const shownNow = (): Shown | null => {
  const { mode } = useProduct.getState();
  // Reels are made beside the film that is open.
  if (mode === 'highlights' || mode === 'reels') {
    const film = useOpenFilm.getState().flow?.film.getState();
    return film && film.songs.length + film.files.length > 0 ? { product: mode } : null;
  }
  const { movie, projectId } = useOpenMovie.getState();
  return mode === 'full-movie' && movie && projectId ? { product: mode, movieId: projectId } : null;
};

/** A page that crashes sooner begins anew: what it showed may be what it cannot bear. */
const NOTE_EVERY_MS = 10_000;

/** Lets the next page go on with what this one shows, whether it is reloaded or crashes. */
export const followShownProduct = (): (() => void) => {
  const leave = (): void => {
    noteShown(null);
    const shown = shownNow();
    if (shown) stayOn(shown);
  };
  const timer = setInterval(() => noteShown(shownNow()), NOTE_EVERY_MS);
  window.addEventListener('pagehide', leave);
  return () => {
    clearInterval(timer);
    window.removeEventListener('pagehide', leave);
    noteShown(null);
  };
};
