import { afterEach, expect, test, vi } from 'vitest';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { openMediaPoolPage } from '../../../tests/support/media-pool-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { renameProject } from './project-actions.ts';
import { useSavedFilms } from './saved-films.ts';

const films = (['draft', 'film'] as const).map((id): ProjectIndexEntry => {
  const isFilm = id === 'film';
  return {
    ...{ id, projectId: id, hasBoard: isFilm, cloudJobId: isFilm ? 'job_1' : null },
    ...{ firstClip: null, lastMovie: null },
  };
});

vi.mock('../../projects/storage/tovix-project-storage.ts', () => ({
  tovixProjectStorage: {
    available: true,
    request: async ({ op }: { op: string }) => {
      if (op === 'list') return films;
      throw new Error('The storage tells of it itself.');
    },
  },
}));

afterEach(() => vi.unstubAllGlobals());

test.each<[string, () => Promise<void>, string[]]>([
  ['a name that the disk refused', () => renameProject('movie', 'Lake'), ['Rename failed']],
  ['a film that cannot be read', () => renameProject('film', 'Lake'), []],
])('%s', async (_what, change, told) => {
  openMediaPoolPage({ renameProject: async () => false });
  useSavedFilms.setState({ films });
  useToastList.setState([], true);
  await change();
  expect(useToastList.getState().map(({ message }) => message)).toEqual(told);
});
