import type { StoreApi } from 'zustand/vanilla';
import { withNotedSizes } from '../media/noted-sizes.ts';
import { type FootageLibrary, libraryFromChapters } from '../projects/library/footage-library.ts';
import { memoLast } from '../shared/memo-last.ts';
import type { MovieRecord } from './model/movie-record.ts';

/** The same list for as long as the wedding's footage stays as it is, whatever else its chapters do. */
const footageParts = memoLast((...parts: unknown[]) => parts);
const known = new WeakMap<unknown[], FootageLibrary>();

/** All footage of the wedding, whichever chapter has it. */
export const weddingFootage = (movie: MovieRecord): FootageLibrary => {
  const { library, chapters, ceremony, sources } = movie;
  const parts = footageParts(
    ...[library, ceremony.cameras, sources],
    ...chapters.flatMap(({ id, name, engine, flow, live, multicam }) => [
      ...[id, name, engine, flow?.files, flow?.made, flow?.submittedFiles, flow?.sections],
      ...[live?.footage, live?.submittedFiles, live?.sections, multicam?.cameras],
    ]),
  );
  const before = known.get(parts);
  if (before) return before;
  const merged = libraryFromChapters(chapters, ceremony.cameras, library);
  // Cameras call their files by their paths alone.
  const noted = { ...merged, files: withNotedSizes(merged.files, sources) };
  known.set(parts, noted);
  return noted;
};

/** Calls back soon after some footage has come, gone or been tagged, until the returned function is called. */
export const followWedding = (record: StoreApi<MovieRecord>, take: () => void): (() => void) => {
  let shown = weddingFootage(record.getState());
  let timer: ReturnType<typeof setTimeout> | undefined;
  const look = (): void => {
    timer = undefined;
    const next = weddingFootage(record.getState());
    if (next === shown) return;
    shown = next;
    take();
  };
  // All chapters at once would hold up the page: each looks by itself.
  const stop = record.subscribe(() => {
    timer ??= setTimeout(look);
  });
  return () => {
    stop();
    clearTimeout(timer);
  };
};
