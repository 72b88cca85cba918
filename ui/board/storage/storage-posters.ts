import type { StorageClip } from '../../../common/films/review.ts';
import type { FilmStore } from '../../film/saving.ts';
import { prefetchBrollPosters } from '../../media/posters/poster-queue.ts';
import { filesByPath } from '../model/board-source.ts';
import { clipPicture, middleOf } from '../model/shot-picture.ts';
import type { ShownFilmStore } from '../shown-film.ts';

/** Nothing is looked for while clips are moved. */
const PAUSE_MS = 500;
/** Thousands of clips in one go would hold the page up. */
const CLIPS_AT_ONCE = 100;

/** Has the pictures of all clips in Storage made, so that none is missing when it opens. */
export const prefetchStoragePosters = (film: FilmStore, shown: ShownFilmStore): (() => void) => {
  const batchOf = () => film.getState().boardEdits.brollSession?.batch;
  /** How to give up what was asked for. */
  const asked = new Map<StorageClip, () => void>();
  let timer: ReturnType<typeof setTimeout>;

  const prefetch = () => {
    const batch = new Set(batchOf());
    for (const [clip, cancel] of asked)
      if (!batch.has(clip)) {
        cancel();
        asked.delete(clip);
      }
    const board = shown.getState();
    const files = filesByPath(board.source.files);
    const fresh = [...batch].filter((clip) => !asked.has(clip)).slice(0, CLIPS_AT_ONCE);
    for (const clip of fresh) {
      const file = files.get(clip.file);
      const picture = file && clipPicture(board, file, clip);
      const wanted = picture?.path ? [{ ...picture, at: middleOf(picture) }] : [];
      asked.set(clip, prefetchBrollPosters(wanted));
    }
    if (fresh.length > 0) timer = setTimeout(prefetch);
  };

  timer = setTimeout(prefetch, PAUSE_MS);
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
    for (const cancel of asked.values()) cancel();
  };
};
