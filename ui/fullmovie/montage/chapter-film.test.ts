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

test.each([
  ['new chapter is checked by itself', {}, true],
  ['chapter that was left is not', { chapterStorageId: 'opening_1' }, false],
])('the footage of a %s', (_case, stored, mayBegin) => {
  const movie = createMovie({ projectId: null, initial: null, storage, getUserId: () => 'usr_1' });
  const files = [{ path: '/dress.mp4', name: 'dress.mp4', tag: 'preparation' }];
  const chapter = { id: 'opening', name: 'Intro', flow: { files, ...stored } } as FullMovieChapter;
  const { flow } = createChapterFilm(movie, chapter);
  expect(flow.film.getState().files).toHaveLength(1);
  expect(flow.footage.state.getState().confirmed).toBe(mayBegin);
});
