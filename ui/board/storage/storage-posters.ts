import { prefetchBrollPosters } from '../../media/posters/poster-queue.ts';
import type { FilmStore } from '../../veloran/flow/saving.ts';
import { clipPicture, middleOf } from '../model/shot-picture.ts';
import type { ShownFilmStore } from '../shown-film.ts';

/** Thousands of clips are not looked through while one of them is moved. */
const PAUSE_MS = 500;

/** Has the pictures of all clips in Storage made, so that none is missing when it opens. */
export const prefetchStoragePosters = (film: FilmStore, shown: ShownFilmStore): (() => void) => {
  const batchOf = () => film.getState().boardEdits.brollSession?.batch;
  let cancel = () => {};
  const prefetch = () => {
    cancel();
    const board = shown.getState();
    const files = new Map([...board.source.files.values()].map((file) => [file.path, file]));
    cancel = prefetchBrollPosters(
      (batchOf() ?? []).flatMap((clip) => {
        const file = files.get(clip.file);
        const picture = file && clipPicture(board, file, clip);
        return picture?.path ? [{ ...picture, at: middleOf(picture) }] : [];
      }),
    );
  };
  let timer = setTimeout(prefetch, PAUSE_MS);
  let batch = batchOf();
  const stop = film.subscribe(() => {
    if (batchOf() === batch) return;
    batch = batchOf();
    clearTimeout(timer);
    timer = setTimeout(prefetch, PAUSE_MS);
  });
  return () => {
    stop();
    clearTimeout(timer);
    cancel();
  };
};
