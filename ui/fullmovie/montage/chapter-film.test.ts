import { expect, test } from 'vitest';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import type { ProjectStorage } from '../../projects/storage/project-storage.ts';
import { createMovie } from '../movie.ts';
import { createChapterFilm } from './chapter-film.ts';

const storage = {
  available: true,
  getItem: () => null,
  removeItem: () => {},
  writesOf: () => ({}),
} as unknown as ProjectStorage;

const filmOf = (flow: object) => {
  const movie = createMovie({ projectId: null, initial: null, storage, getUserId: () => 'usr_1' });
  return createChapterFilm(movie, { id: 'opening', name: 'Intro', flow } as FullMovieChapter);
};

test.each([
  ['new chapter is checked by itself', {}, true],
  ['chapter that was left is not', { chapterStorageId: 'opening_1' }, false],
])('the footage of a %s', (_case, stored, mayBegin) => {
  const files = [{ path: '/dress.mp4', name: 'dress.mp4', tag: 'preparation' }];
  const { flow } = filmOf({ files, ...stored });
  expect(flow.film.getState().files).toHaveLength(1);
  expect(flow.footage.state.getState().confirmed).toBe(mayBegin);
});

test('a finished chapter that was being set up anew opens with its setup again', () => {
  const left = filmOf({ chapterStorageId: 'opening_1' });
  left.isRenewed.setState(true, true);
  const stored = JSON.parse(JSON.stringify(left.flow.film.getState()));
  expect(filmOf(stored).isRenewed.getState()).toBe(true);
});
