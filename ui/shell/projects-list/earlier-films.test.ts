/*
 * Follows an outro that was made twice through the list and through removal. The movie's chapter
 * holds the newer job, and the older film is a project of its own that names the movie as its
 * wedding. No film may show up twice, and removing one must not take the other along unless the
 * whole movie goes.
 */
import { expect, test } from 'vitest';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { filmsWithoutJob } from './films-without-job.ts';
import { buildProjectRows, jobsWithRow } from './rows.ts';
import { goodsOfJob, goodsOfProject, removalQuestion } from './what-goes.ts';

/** A full movie whose outro was made twice: the first film is a project of its own by now. */

const fullMovieChapter = { id: 'closing', name: 'Outro', parentProjectId: 'movie' };
/**
 * Both jobs name the same chapter of the same movie; only the job id tells the newer from the
 * earlier.
 */
const [now, before] = ['job_2', 'job_1'].map(
  (jobId) => ({ jobId, status: 'done', settings: { fullMovieChapter } }) as CloudJob,
) as [CloudJob, CloudJob];
const movie: LegacyProject = {
  ...{ id: 'movie', type: 'zaze' },
  zaze: { chapters: [{ id: 'closing', flow: { cloudJobId: 'job_2' } }] },
};
const film: ProjectIndexEntry = {
  ...{ id: 'proj_1', projectId: 'proj_1', cloudJobId: 'job_1', weddingId: 'movie' },
  ...{ hasBoard: true, firstClip: null, lastMovie: '/1.mp4' },
};
const lists = { films: [film], projects: [movie], jobs: [now, before] };

test('each film has one row: that of its movie, or its own', () => {
  const { films, projects, jobs } = lists;
  // The earlier film keeps its row because its job, job_1, is not among the jobs that have one.
  const own = filmsWithoutJob(films, projects, jobsWithRow(projects, jobs));
  const { localRows, cloudRows } = buildProjectRows([...projects, ...own], jobs);
  // Neither job may add a cloud row: job_2 shows through the movie, job_1 through proj_1.
  expect([localRows.map(({ id }) => id), cloudRows]).toEqual([['movie', 'proj_1'], []]);
});

test('an earlier film goes by itself, or with its movie', () => {
  expect(goodsOfJob(before, lists)).toMatchObject({ projectId: 'proj_1', jobs: [before] });
  // The current film belongs to the movie, so its job goes but no project does.
  expect(goodsOfJob(now, lists)).toEqual({ projectId: null, jobs: [now] });
  const all = goodsOfProject('movie', lists);
  // With the movie both jobs go, and the earlier film's project too.
  expect(all).toMatchObject({ jobs: [now, before], earlierFilms: ['proj_1'] });
  expect(removalQuestion('Noa & Dan', all, { chapters: 1 })).toMatch(
    /^"Noa & Dan", its 1 chapter and 1 earlier film will be removed/,
  );
});
