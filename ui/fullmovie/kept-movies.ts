import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FullMovieChapter, FullMovieState } from '../../common/projects/full-movie-project.ts';
import type { Account } from '../film/place.ts';
import type { ProjectStorage } from '../projects/storage/project-storage.ts';
import { type MovieRecord, restoreMovie } from './model/movie-record.ts';
import { createMovieSaving, type MovieSaving, type SavingParts } from './saving.ts';

/**
 * The movies of this page. Each has one record and one saving, however often it is opened and left:
 * an export or an upload that ends while another movie is open changes what is there by then.
 */
export interface KeptMovie {
  record: StoreApi<MovieRecord>;
  saving: MovieSaving;
  /** What its chapters have not told yet. */
  untold: Set<() => void>;
}

interface Origin extends Omit<SavingParts, 'record' | 'tellLast'> {
  /** Null for a movie that begins anew. */
  initial: (FullMovieState & { openChapterId?: string | null }) | null;
}

const kept = new WeakMap<ProjectStorage, Map<string, KeptMovie>>();

/** The signed-in account's own, by their projects. */
const moviesOf = ({ storage, getUserId }: Account) => {
  const movies = kept.get(storage) ?? new Map<string, KeptMovie>();
  kept.set(storage, movies);
  const keyOf = (projectId: string): string => JSON.stringify([getUserId(), projectId]);
  return {
    get: (projectId: string) => movies.get(keyOf(projectId)) ?? null,
    set: (projectId: string, movie: KeptMovie) => movies.set(keyOf(projectId), movie),
    delete: (projectId: string) => movies.delete(keyOf(projectId)),
  };
};

/** The movie as it was opened last, or left since; null where the disk knows all of it. */
export const keptMovie = (account: Account, projectId: string): KeptMovie | null =>
  moviesOf(account).get(projectId);

export const keepMovie = (origin: Origin): KeptMovie => {
  const { projectId, initial } = origin;
  const known = keptMovie(origin, projectId);
  if (known) return known;
  const record = createStore<MovieRecord>(() => restoreMovie(initial ?? {}));
  const untold = new Set<() => void>();
  const tellLast = (): void => {
    for (const tell of untold) tell();
  };
  const movie = { record, untold, saving: createMovieSaving({ ...origin, record, tellLast }) };
  moviesOf(origin).set(projectId, movie);
  return movie;
};

/** For a project that is removed: whatever still works for it would bring it back. */
export const giveUpMovie = (account: Account, projectId: string): void => {
  keptMovie(account, projectId)?.saving.giveUp();
  moviesOf(account).delete(projectId);
};

/** Over what was restored, whatever has changed since its restoring began. */
const overlay = <Part extends object>(restored: Part, before: Part, now: Part): Part => {
  const names = Object.keys(now) as (keyof Part)[];
  const changed = names.filter((name) => now[name] !== before[name]);
  return { ...restored, ...Object.fromEntries(changed.map((name) => [name, now[name]])) };
};

/** Puts in what is known of the movie's films by now: `before` is the record that was asked about. */
export const refreshMovie = (
  { record }: KeptMovie,
  before: MovieRecord,
  stored: FullMovieState,
): void => {
  const restored = restoreMovie(stored);
  const now = record.getState();
  const find = ({ chapters }: MovieRecord, id: string) => chapters.find((own) => own.id === id);
  const refreshed = (chapter: FullMovieChapter): FullMovieChapter => {
    const [was, found] = [find(before, chapter.id), find(restored, chapter.id)];
    return was && found ? overlay(found, was, chapter) : chapter;
  };
  record.setState({
    ...overlay(restored, before, now),
    chapters: now.chapters.map(refreshed),
    ceremony: overlay(restored.ceremony, before.ceremony, now.ceremony),
  });
};
