import { expect, test, vi } from 'vitest';
import type { FullMovieState } from '../../../common/projects/full-movie-project.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { tellOfUnfinishedMovie } from './unfinished-movie.ts';

vi.mock('./open-project.ts', () => ({ openProject: async () => true }));

const movie = (id: string, savedAt: number, zaze: FullMovieState) => ({
  ...{ id, savedAt, zaze, type: 'zaze' as const, name: 'Full movie' },
});
const running = { status: 'processing' };
const done = { status: 'done' };

test.each([
  ['its ceremony is cut', { runState: running }, 1],
  ['another chapter is cut', { chapters: [{ id: 'party', live: { runState: running } }] }, 1],
  ['nothing is made', { runState: done, chapters: [{ id: 'party' }] }, 0],
])('after a start the last movie is offered while %s', (_name, last, notices) => {
  const stop = tellOfUnfinishedMovie();
  expect(useToastList.getState()).toHaveLength(0);
  const projects = [movie('old', 1, { runState: running }), movie('last', 2, last)];
  useProjectsAndJobs.setState({ projects, projectsLoaded: true });
  expect(useToastList.getState()).toHaveLength(notices);
  stop();
  expect(useToastList.getState()).toHaveLength(0);
  useProjectsAndJobs.setState({ projects: [], projectsLoaded: false });
});
