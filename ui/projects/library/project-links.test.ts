/*
 * Checks how a highlights flow and a full movie find each other, how the last switch between them
 * is remembered, and how a saved project enters the project list. The link cases start from one
 * flow with the files a, b and c and vary its fields or the candidate movies. An unclear answer is
 * expected to be null instead of a guess.
 */
import { expect, test } from 'vitest';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { upsertSnapshotProject } from '../storage/projects-snapshot.ts';
import { createLinkMemo, findLinkedProject } from './project-links.ts';

const files = (...paths: string[]) => paths.map((path) => ({ path, name: path }));
/**
 * A movie with one chapter holding the given files. The optional id is the highlights project it
 * says it belongs to.
 */
const movie = (id: string, paths: string[], sharedHighlightsId?: string): LegacyProject => ({
  id,
  type: 'zaze',
  zaze: { sharedHighlightsId, chapters: [{ id: 'x', flow: { files: files(...paths) } }] },
});
const flow = { projectId: 'proj_1', files: files('a', 'b', 'c') };
const near = movie('near', ['a', 'b']);

// Rows add fields to the flow and expect the id of the movie found. In the first, near shares a
// and b while far shares just a, one too few; in the second, both movies share two files, so
// neither is chosen. The movie named back has no files and wins by its link alone.
test.each<[string, object, LegacyProject[], string | null]>([
  ['shares two files', {}, [near, movie('far', ['a', 'z'])], 'near'],
  ['one of several', {}, [near, movie('too', ['b', 'c'])], null],
  ['belongs to another', {}, [movie('taken', ['a', 'b'], 'proj_2')], null],
  ['links back', {}, [near, movie('back', [], 'proj_1')], 'back'],
  ['several link back', {}, [movie('x', [], 'proj_1'), movie('y', [], 'proj_1')], null],
  ['is named', { sharedMovieId: 'far' }, [near, movie('far', [])], 'far'],
  ['had the film before', { formerChapter: { movieId: 'far' } }, [near, movie('far', [])], 'far'],
  ['is named and gone', { sharedMovieId: 'gone' }, [near], null],
  ['no project yet', { projectId: undefined }, [near], null],
])('the full movie of a highlights flow: %s', (_case, more, projects, id) =>
  expect(findLinkedProject({ ...flow, ...more }, projects, 'movie')?.id ?? null).toBe(id),
);

test('the full movie of another wedding, whose clips lay in the same places, is not theirs', () => {
  // The paths are the same for both weddings, so only the byte sizes tell the files apart: 1
  // matches the movie's clips and 2 does not.
  const shot = (bytes: number) => files('a', 'b').map((file) => ({ ...file, bytes }));
  const theirs = { ...near, zaze: { chapters: [{ id: 'x', flow: { files: shot(1) } }] } };
  const found = [1, 2].map((bytes) => {
    const film = { ...flow, files: shot(bytes) };
    return findLinkedProject(film, [theirs as LegacyProject], 'movie')?.id;
  });
  expect(found).toEqual(['near', undefined]);
});

test('the highlights of a full movie are no chapter’s film, and none that a chapter had before', () => {
  // All three candidates hold the same files. This one is ruled out by chapterStorageId and the
  // next by formerChapter, which leaves highlights as the one answer.
  const chapter = { id: 'chapter', flow: { ...flow, chapterStorageId: 'montage_1' } };
  const before = {
    id: 'before',
    flow: { ...flow, formerChapter: { name: 'Outro', movieId: 'movie_1' } },
  };
  const highlights = { id: 'highlights', flow };
  const shared = { projectId: 'movie_1', files: flow.files };
  expect(findLinkedProject(shared, [null, near, chapter, before, highlights], 'highlights')).toBe(
    highlights,
  );
});

test('a remembered switch holds for the same owner, footage and destination', () => {
  const memo = createLinkMemo();
  memo.remember('full-movie', 'usr_a', flow, { id: 'movie_1' });
  const matches = (owner: string, source: object, id: string) =>
    memo.matches('full-movie', owner, { ...flow, ...source }, { id });
  // The files come in another order, which makes no difference to a remembered switch.
  expect(matches('usr_a', { files: files('c', 'b', 'a') }, 'movie_1')).toBe(true);
  expect(matches('usr_b', {}, 'movie_1')).toBe(false);
  expect(matches('usr_a', { files: files('a') }, 'movie_1')).toBe(false);
  expect(matches('usr_a', {}, 'movie_2')).toBe(false);
  // Each product has its own memory, and nothing was remembered for highlights.
  expect(memo.matches('highlights', 'usr_a', flow, { id: 'movie_1' })).toBe(false);
});

test('a saved project takes its place by creation unless the list knows a later save', () => {
  const list = [
    { id: 'c', createdAt: 30, savedAt: 90 },
    { id: 'a', createdAt: '1970-01-01T00:00:00.010Z' },
  ];
  const ids = (project: LegacyProject) => upsertSnapshotProject(list, project).map(({ id }) => id);
  // Created at 20, b goes between c at 30 and a at 10.
  expect(ids({ id: 'b', createdAt: 20 })).toEqual(['c', 'b', 'a']);
  // Without a creation time the project goes to the end.
  expect(ids({ id: 'old', savedAt: 1 })).toEqual(['c', 'a', 'old']);
  // The save at 95 is later than the known 90, so c is replaced and moves behind a because it is
  // now created at 5.
  expect(ids({ id: 'c', createdAt: 5, savedAt: 95 })).toEqual(['a', 'c']);
  // A save at 80 is older than the known 90, and a project without an id has no place: both give
  // back the same list.
  expect(upsertSnapshotProject(list, { id: 'c', savedAt: 80 })).toBe(list);
  expect(upsertSnapshotProject(list, {})).toBe(list);
});
