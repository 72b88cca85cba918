/*
 * Checks which toasts a rename leaves behind and that a job's new name reaches the project made
 * for it. The stores are real and are filled by hand, while the storage, the desktop bridge and
 * the service's answers are replaced. Each case in the table sets up the same lists, makes one
 * change and compares the messages told.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { openMediaPoolPage } from '../../../tests/support/media-pool-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { renameFilmOfJob, renameProject } from './project-actions.ts';
import { useSavedFilms } from './saved-films.ts';

/**
 * Only the entry called film has a job, so it alone can take the path through the service.
 */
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
    // Listing works, since films are read again after a rename; every other request fails, which
    // stands for a film that cannot be read.
    request: async ({ op }: { op: string }) => {
      if (op === 'list') return films;
      throw new Error('The storage tells of it itself.');
    },
  },
}));

afterEach(() => vi.unstubAllGlobals());

/**
 * With both flags like this, a saved film is renamed through the storage and not through its job.
 */
const HEARD = { jobsLoaded: true, areJobsUnheard: false };

/** A film is listed by itself until the service has told its jobs. */
const renameUnheard = (lists: Partial<typeof HEARD>) => async () => {
  // Runs inside `change`, after the test has set `HEARD`, and so overrides one flag of it.
  useProjectsAndJobs.setState(lists);
  await renameProject('film', 'Lake');
};

const REFUSED = expect.stringMatching('Rename failed');

test.each<[string, () => Promise<void>, string[]]>([
  ['a name that the disk refused', () => renameProject('movie', 'Lake'), ['Rename failed']],
  ['a film that cannot be read', () => renameProject('film', 'Lake'), []],
  ['a job while the service is away', renameUnheard({ areJobsUnheard: true }), [REFUSED]],
  ['a job before it is listed', renameUnheard({ jobsLoaded: false }), [REFUSED]],
])('%s', async (_what, change, told) => {
  const page = openMediaPoolPage({ renameProject: async () => false });
  page.answers = () => new Response('{}', { status: 503 });
  useSavedFilms.setState({ films });
  useProjectsAndJobs.setState(HEARD);
  // The list is an array, so it is replaced whole and not merged with what an earlier case left.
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
