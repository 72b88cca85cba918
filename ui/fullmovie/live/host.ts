/*
 * Gives the Live code one handle on a chapter that lives inside its movie's record. Reads find the
 * chapter by id anew, and `change` merges over the `live` part of that moment, so no copy can go
 * stale here.
 */
import type { FullMovieChapter, LivePart } from '../../../common/projects/full-movie-project.ts';
import { type DerivedStore, deriveStore } from '../../shared/derive-store.ts';
import { chapterMode } from '../model/chapters.ts';
import type { Movie } from '../movie.ts';

/** Where a Live chapter is kept. */
export interface LiveHost {
  movie: Movie;
  id: string;
  part: DerivedStore<LivePart>;
  change(changes: Partial<LivePart>): void;
  name(): string;
  /** The chapter is still in its movie, and made this way. */
  isWanted(): boolean;
}

/**
 * One shared object, so a chapter without a `live` part reads as the same value each time.
 */
const EMPTY: LivePart = {};

export const createLiveHost = (movie: Movie, id: string): LiveHost => {
  const find = (): FullMovieChapter | undefined =>
    movie.record.getState().chapters.find((chapter) => chapter.id === id);
  const read = () => find()?.live ?? EMPTY;
  return {
    movie,
    id,
    part: deriveStore([movie.record], read),
    change: (changes) => movie.reportsOf(id).onChange({ live: { ...read(), ...changes } }),
    name: () => find()?.name ?? '',
    isWanted: () => {
      const chapter = find();
      return chapter !== undefined && chapterMode(chapter) === 'live';
    },
  };
};
