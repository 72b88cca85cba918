/*
 * Checks that a highlights film has one row, whether through its cloud job or by itself. The cases
 * pair a saved film with the jobs that the service tells of, run both through the filters and
 * build the rows from what remains. Two more tests cover a silent service and films that were
 * moved out of the project they were made in.
 */
import { expect, test } from 'vitest';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { filmsWithoutJob, formerProjects, jobsToShow } from './films-without-job.ts';
import { buildProjectRows } from './rows.ts';

const job = (status: string, jobId = 'job_1') =>
  ({ jobId, status, settings: { mode: 'veloran', clientProjectId: 'proj_1' } }) as CloudJob;

const film = (cloudJobId: string | null, hasBoard = false): ProjectIndexEntry => ({
  ...{ id: 'proj_1', projectId: 'proj_1', cloudJobId, hasBoard, firstClip: null, lastMovie: null },
});

// The last column has the status of each local row, with an empty text for a row without one. A
// cancelled job is taken off the film, which makes it a draft again. A job that is merely gone
// stays noted, so that film is no draft. In the last row job_2 is listed but the film holds job_1,
// so it keeps its own row.
test.each<[string, ProjectIndexEntry, CloudJob[], string[]]>([
  ['never went to the service', film(null), [], ['draft']],
  ['is on its way', film('job_1'), [job('processing')], []],
  ['was left during its upload', film('job_1'), [job('cancelled')], ['draft']],
  ['failed and is made again', film('job_2'), [job('error'), job('queued', 'job_2')], []],
  ['is finished', film('job_1', true), [job('done')], []],
  ['lost its job before it had a board', film('job_1'), [], ['']],
  ['lost its job, and is made again', film('job_1', true), [job('queued', 'job_2')], ['']],
])('a film that %s has these rows beside those of its jobs', (_case, saved, jobs, rows) => {
  const films = filmsWithoutJob([saved], [], jobs);
  const { localRows, cloudRows } = buildProjectRows(films, jobsToShow([saved], jobs));
  expect(localRows.map(({ status = '' }) => status)).toEqual(rows);
  // The film is here, so its cancelled upload gets no row beside it.
  expect(cloudRows.some(({ status }) => status === 'cancelled')).toBe(false);
});

test('a finished film is one, whether the service answers or not', () => {
  const saved = { ...film('job_1', true), lastMovie: '/day/round-2.mp4' };
  // With no jobs told, the film itself has to bring the path of its last movie.
  expect(filmsWithoutJob([saved], [], [])).toMatchObject([{ outputPath: '/day/round-2.mp4' }]);
});

test('a film that was made anew tells the project that it was made in', () => {
  const film = (id: string, cloudJobId: string) => ({ id, cloudJobId }) as ProjectIndexEntry;
  const job = (jobId: string, clientProjectId: string) =>
    ({ jobId, settings: { clientProjectId } }) as CloudJob;
  const films = [film('day', 'job_2'), film('before', 'job_1'), film('other', 'job_3')];
  const jobs = [job('job_1', 'day'), job('job_2', 'day'), job('job_3', 'far')];
  // The film before holds job_1, which was sent from day. The film day holds a job of its own and
  // is left out. The project far is told although no such film is listed.
  expect(formerProjects(films, jobs)).toEqual({ before: 'day', other: 'far' });
});
