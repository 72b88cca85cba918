/*
 * Follows one media pool project through two films and checks what the Studio bridge receives each
 * time, then does the same for a project with only a local file. The store is filled first, then a
 * project is opened, and each openStudio call adds one payload to the list.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { StudioPayload } from '../../../common/bridge/studio.ts';
import { openMediaPoolPage } from '../../../tests/support/media-pool-page.ts';
import { showEarlierFilm } from '../../mediapool/last-film.ts';
import { openMediaPool } from '../../mediapool/project.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { openStudio } from './studio.ts';

afterEach(() => vi.unstubAllGlobals());

/**
 * The jobs share one name, so a film picked by name could be the wrong one and only the job id
 * tells them apart.
 */
const job = (jobId: string, createdAt: number): CloudJob => ({
  ...{ jobId, createdAt, name: 'Noa & Dan', status: 'done', settings: {} },
  ...{ uploads: [], uploadsComplete: true, selectedClipsUrl: `clips of ${jobId}` },
});
const song = { track: 1 as const, path: '/first.mp3', name: 'first.mp3' };
const times = { inSec: 0, outSec: 9, tlStartSec: 0, fadeInSec: 0, fadeOutSec: 0 };
const first = { clips: {}, songs: [{ ...song, ...times }] };

test('the Studio gets the clip list of the film on screen, and nobody else’s', async () => {
  const opened: (StudioPayload | undefined)[] = [];
  openMediaPoolPage({
    openStudio: async (payload) => {
      opened.push(payload);
      return { ok: true };
    },
    hdOutputPath: async () => ({ ok: true, outPath: '/1.mp4', exists: true, wasMade: true }),
  });
  // job_other is the latest of the three, so taking the newest job would show up as a wrong clip
  // list.
  const jobs = [job('job_1', 1000), job('job_2', 2000), job('job_other', 3000)];
  const other = { id: 'proj_other', cloudJobId: 'job_other', outputPath: '/other/film.mp4' };
  const film = { cloudJobId: 'job_2', outputPath: '/Downloads/HD.mp4' };
  // The project now stands at job_2; job_1 lives on only in madeFilms, with the songs it was made
  // with.
  const project = { id: 'proj_a', name: 'Noa & Dan', ...film, madeFilms: { job_1: first } };
  const local = { id: 'proj_b', name: 'Local', outputPath: '/films/local/film.mp4' };
  useProjectsAndJobs.setState({ jobs, projects: [other, project, local] });
  openMediaPool('proj_a', project);
  await openStudio();
  // Puts job_1 on screen without changing the project, so the next payload must change its job,
  // time, clips and songs together.
  await showEarlierFilm(job('job_1', 1000));
  await openStudio();
  const own = { projectId: 'proj_a', projectName: 'Noa & Dan' };
  expect(opened).toEqual([
    { ...own, jobId: 'job_2', madeAt: 2000, selectedClipsUrl: 'clips of job_2', songs: [] },
    {
      ...own,
      jobId: 'job_1',
      madeAt: 1000,
      selectedClipsUrl: 'clips of job_1',
      songs: first.songs,
    },
  ]);

  openMediaPool('proj_b', local);
  await openStudio();
  // Without a job the payload carries the folder of /films/local/film.mp4 and no clip list.
  expect(opened.at(-1)).toEqual({
    ...{ projectId: 'proj_b', projectName: 'Local', outputDir: '/films/local' },
  });
});
