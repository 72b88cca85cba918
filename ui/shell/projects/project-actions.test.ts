import { afterEach, expect, test, vi } from 'vitest';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { openMediaPoolPage } from '../../../tests/support/media-pool-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { renameFilmOfJob, renameProject } from './project-actions.ts';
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

/** A film is listed by itself then, in place of its job. */
const renameWhileAway = async () => {
  useProjectsAndJobs.setState({ areJobsUnheard: true });
  await renameProject('film', 'Lake');
  useProjectsAndJobs.setState({ areJobsUnheard: false });
};

test.each<[string, () => Promise<void>, string[]]>([
  ['a name that the disk refused', () => renameProject('movie', 'Lake'), ['Rename failed']],
  ['a film that cannot be read', () => renameProject('film', 'Lake'), []],
  ['a film whose job cannot be renamed', renameWhileAway, [expect.stringMatching('Rename failed')]],
])('%s', async (_what, change, told) => {
  const page = openMediaPoolPage({ renameProject: async () => false });
  page.answers = () => new Response('{}', { status: 503 });
  useSavedFilms.setState({ films });
  useToastList.setState([], true);
  await change();
  expect(useToastList.getState().map(({ message }) => message)).toEqual(told);
});

test('a media-pool project is called as its last film, which may be deleted on another computer', async () => {
  const renameProject = vi.fn(async () => true);
  openMediaPoolPage({ renameProject });
  useProjectsAndJobs.setState({ projects: [{ id: 'pool', name: 'Lia', cloudJobId: 'job_2' }] });
  await renameFilmOfJob('job_2', 'Lake');
  expect(renameProject).toHaveBeenCalledWith('pool', 'Lake');
});
