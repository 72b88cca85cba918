import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import type { FullMovieChapter } from '../../common/projects/full-movie-project.ts';
import { type ChapterReport, reportOf } from './model/chapter-status.ts';
import type { MovieRecord } from './model/movie-record.ts';
import type { Movie } from './movie.ts';

export const MovieContext = createContext<Movie | null>(null);

export const useMovie = (): Movie => {
  const movie = useContext(MovieContext);
  if (!movie) throw new Error('A part of the full movie stands outside it.');
  return movie;
};

/** A part of the movie's record; the component draws again only when that part changes. */
export const useRecord = <Part>(part: (record: MovieRecord) => Part): Part =>
  useStore(useMovie().record, part);

/** What a chapter's panel has told last. */
export const useReport = (chapter: FullMovieChapter): ChapterReport =>
  useStore(useMovie().reports, (reports) => reportOf(reports, chapter));
