/*
 * Pins down which existing project new footage is matched to, and which files count as a project's
 * own. Matching is tried with ordinary films and with a full movie whose files are spread over
 * cameras and chapters.
 */
import { expect, test } from 'vitest';
import { findExistingProject, projectSources } from './existing-project.ts';

const film = (id: string, createdAt: number, ...paths: string[]) => ({
  id,
  name: `Film ${id}`,
  createdAt,
  flow: { projectId: `flow_${id}`, files: paths.map((path) => ({ path, name: path })) },
});

const NEW = ['/1', '/2', '/3'];

// Sharing two files beats a later creation time (1 against 9); time decides between equal shares,
// and list order after that. The third argument rules a project out by its own id or by its
// flow's.
test.each<[string, Parameters<typeof findExistingProject>, string | undefined]>([
  ['shares most', [NEW, [film('a', 9, '/1'), film('b', 1, '/1', '/2')], null], 'Film b'],
  ['was made later', [NEW, [film('a', 1, '/1'), film('b', 2, '/2')], null], 'Film b'],
  ['came first of two alike', [NEW, [film('a', 1, '/1'), film('b', 1, '/2')], null], 'Film a'],
  ['is another one', [NEW, [film('a', 1, '/1')], 'a'], undefined],
  ['is no flow of this one', [NEW, [film('a', 1, '/1')], 'flow_a'], undefined],
  ['is asked about', [NEW, [film('a', 1, '/1')], null, { isNewProject: false }], undefined],
])('new footage belongs to the project that %s', (_case, asked, name) => {
  expect(findExistingProject(...asked)?.name).toBe(name);
});

test('the next card’s clips, which lie where a project’s own lay, belong to none', () => {
  // Path and name stay the same and only the size differs, so size alone must turn the second clip
  // away.
  const clip = (bytes: number) => [{ path: '/1', name: '1', bytes }];
  const project = { id: 'a', name: 'Ana & Tom', createdAt: 1, flow: { files: clip(1) } };
  const owners = [1, 2].map((bytes) => findExistingProject(clip(bytes), [project], null)?.name);
  expect(owners).toEqual(['Ana & Tom', undefined]);
});

test('a full movie holds the files of its chapters and cameras, and is named by its wedding', () => {
  const movie = {
    id: 'movie',
    type: 'zaze' as const,
    name: '02.03.2026 — Full movie',
    createdAt: new Date(2026, 2, 2).getTime(),
    zaze: {
      cameras: [{ id: 'a', name: 'A', role: 'primary' as const, files: ['/1', '/2'] }],
      chapters: [
        { id: 'x', intro: { weddingDate: '2026-02-14', files: [{ path: '/3', name: '3' }] } },
        {
          id: 'y',
          live: { cameras: [{ id: 'b', name: 'B', role: 'wide' as const, files: ['/1'] }] },
        },
      ],
    },
  };
  // “/1” lies in a movie camera and in a chapter's camera but is listed once.
  expect(projectSources(movie).map(({ path }) => path)).toEqual(['/1', '/2', '/3']);
  // The date in the name comes from the chapter's weddingDate, 14 February, although the stored
  // name and createdAt both say 2 March.
  expect(findExistingProject(NEW, [movie], null)).toMatchObject({
    count: 3,
    name: '14.02.2026 — Full movie',
  });
});
