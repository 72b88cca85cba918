/*
 * Checks what a chapter's film takes over from its saved state: whether its footage counts as
 * confirmed, and whether the error of a failed run is still told. The storage here returns
 * nothing, so a saved state reaches the flow only through the chapter that flowOf builds.
 */
import { expect, test } from 'vitest';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import type { ProjectStorage } from '../../projects/storage/project-storage.ts';
import type { Flow } from '../../veloran/flow/flow.ts';
import { createMovie } from '../movie.ts';
import { createChapterFilm } from './chapter-film.ts';

const storage = {
  available: true,
  getItem: () => null,
  removeItem: () => {},
  writesOf: () => ({}),
} as unknown as ProjectStorage;

const flowOf = (flow: object) => {
  const movie = createMovie({ projectId: null, initial: null, storage, getUserId: () => 'usr_1' });
  const chapter = { id: 'opening', name: 'Intro', flow } as FullMovieChapter;
  return createChapterFilm(movie, chapter).flow;
};

// The stored chapterStorageId alone makes the difference: without it a chapter counts as new, and
// its footage is confirmed at once.
test.each([
  ['new chapter is checked by itself', {}, true],
  ['chapter that was left is not', { chapterStorageId: 'opening_1' }, false],
])('the footage of a %s', (_case, stored, mayBegin) => {
  const files = [{ path: '/dress.mp4', name: 'dress.mp4', tag: 'preparation' }];
  const flow = flowOf({ files, ...stored });
  expect(flow.film.getState().files).toHaveLength(1);
  expect(flow.footage.state.getState().confirmed).toBe(mayBegin);
});

test('a chapter whose film failed says why until its user goes on, also when it opens again', () => {
  const error = 'No internet connection detected.';
  // The trip through JSON acts as saving and loading, so the error must lie in the film's plain
  // state to survive it.
  const reopened = ({ film }: Flow) => flowOf(JSON.parse(JSON.stringify(film.getState())));
  const left = flowOf({ chapterStorageId: 'opening_1' });
  left.run.state.setState({ error });
  const failed = reopened(left);
  expect(failed.making.getState()).toMatchObject({ what: null, error });
  failed.run.dismiss();
  // Dismissing empties the error in the film's state too, so the next opening has nothing to tell.
  expect(reopened(failed).making.getState().error).toBe('');
});
