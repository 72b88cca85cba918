/*
 * Watches the shown film and queues posters for its documentary items and shots, replacing the
 * earlier request whenever either list changes.
 */
import { itemPicture } from '../../documentary/model/item-picture.ts';
import { prefetchBrollPosters } from '../../media/posters/poster-queue.ts';
import { cutPicture, middleOf } from '../model/shot-picture.ts';
import type { ShownFilm, ShownFilmStore } from '../shown-film.ts';

/** Has the pictures of the whole film made, speeches included, so that a section is full when it opens. */
export const prefetchCutPosters = (shown: ShownFilmStore): (() => void) => {
  let last: Partial<ShownFilm> = {};
  let cancel = () => {};
  const look = () => {
    const film = shown.getState();
    const { entries, documentary } = film;
    // Compared by reference, so other changes in the store leave the running queue alone.
    if (entries === last.entries && documentary === last.documentary) return;
    last = film;
    // The old request ends before the new one starts, or both would run.
    cancel();
    const pictures = [
      ...(documentary?.items ?? []).map(itemPicture),
      ...entries.map((shot) => cutPicture(film, shot)),
    ];
    cancel = prefetchBrollPosters(
      pictures.filter(({ path }) => path).map((picture) => ({ ...picture, at: middleOf(picture) })),
    );
  };
  // Subscribing reports only later changes, so the film already there is looked at first.
  look();
  const stop = shown.subscribe(look);
  return () => {
    stop();
    cancel();
  };
};
