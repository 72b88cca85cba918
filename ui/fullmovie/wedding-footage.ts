import type { StoreApi } from 'zustand/vanilla';
import {
  type FootageLibrary,
  libraryFromChapters,
  mergeFootageLibrary,
} from '../projects/library/footage-library.ts';
import { memoLast } from '../shared/memo-last.ts';
import type { MovieRecord } from './model/movie-record.ts';

/** The same list for as long as the wedding's footage stays as it is, whatever else its chapters do. */
const footageParts = memoLast((...parts: unknown[]) => parts);
const known = new WeakMap<unknown[], FootageLibrary>();

/** All footage of the wedding, whichever chapter has it. */
export const weddingFootage = ({ library, chapters, ceremony }: MovieRecord): FootageLibrary => {
  const parts = footageParts(
    ...[library, ceremony.cameras],
    ...chapters.flatMap(({ id, name, engine, flow, uncut, live }) => [
      ...[id, name, engine, flow?.files, flow?.submittedFiles, flow?.sections],
      ...[uncut?.footage, uncut?.submittedFiles, uncut?.sections, live?.cameras],
    ]),
  );
  const merged =
    known.get(parts) ??
    mergeFootageLibrary([library, libraryFromChapters(chapters, ceremony.cameras)]);
  known.set(parts, merged);
  return merged;
};

/** Calls back whenever some footage comes, goes or is tagged, until the returned function is called. */
export const followWedding = (record: StoreApi<MovieRecord>, take: () => void): (() => void) => {
  let shown = weddingFootage(record.getState());
  return record.subscribe((now) => {
    const next = weddingFootage(now);
    if (next === shown) return;
    shown = next;
    take();
  });
};
