import { prefetchBrollPosters } from '../../media/posters/poster-queue.ts';
import { cutPicture, middleOf } from '../model/shot-picture.ts';
import type { ShownFilmStore } from '../shown-film.ts';

/** Has the pictures of the whole film made, so that a section is full when it opens. */
export const prefetchCutPosters = (shown: ShownFilmStore): (() => void) => {
  let entries: unknown = null;
  let cancel = () => {};
  const look = () => {
    const film = shown.getState();
    if (film.entries === entries) return;
    entries = film.entries;
    cancel();
    cancel = prefetchBrollPosters(
      film.entries
        .map((shot) => cutPicture(film, shot))
        .filter(({ path }) => path)
        .map((picture) => ({ ...picture, at: middleOf(picture) })),
    );
  };
  look();
  const stop = shown.subscribe(look);
  return () => {
    stop();
    cancel();
  };
};
