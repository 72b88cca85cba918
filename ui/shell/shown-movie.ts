import { create } from 'zustand';
import { giveUpMovie } from '../fullmovie/kept-movies.ts';
import type { Movie } from '../fullmovie/movie.ts';
import { giveUpUploads } from '../fullmovie/uploads-away.ts';
import type { ReopenedMovie } from '../projects/library/reopen-movie.ts';
import { tovixProjectStorage } from '../projects/storage/tovix-project-storage.ts';
import { getUserId } from '../service/session.ts';
import { takeResumeMovie } from './resume.ts';

/** The full movie on screen; another key begins its screen anew. */
interface OpenMovie {
  key: string;
  projectId: string | null;
  name: string;
  initial: Partial<ReopenedMovie> | null;
  /** While it is worked on, or kept behind another product. */
  movie: Movie | null;
  /** The movie of before a reload, until it is open again. */
  reopening: string | null;
}

const NO_MOVIE = { projectId: null, name: '', initial: null };

export const useOpenMovie = create<OpenMovie>(() => ({
  ...NO_MOVIE,
  key: 'new',
  movie: null,
  reopening: takeResumeMovie(),
}));

/** An empty movie, beside the highlights film it may share its footage with. */
export const newMovieKey = (highlightsId: string): string => `new_${highlightsId}`;

/** In the place of the movie on screen, and of one that is still on its way there. */
export const putMovie = (movie: Omit<OpenMovie, 'movie' | 'reopening'>): void =>
  useOpenMovie.setState({ ...movie, reopening: null });

export const startNewMovie = (key: string): void => putMovie({ ...NO_MOVIE, key });

/** For a project that is removed: the next save of what is open would bring it back. */
export const forgetMovie = (id: string): void => {
  giveUpUploads(id);
  giveUpMovie({ storage: tovixProjectStorage, getUserId }, id);
  const { projectId, reopening } = useOpenMovie.getState();
  if (projectId !== id && reopening !== id) return;
  startNewMovie(`new_${Date.now()}`);
};
