/*
 * Walks studioPayload down its fallbacks, one row for each: the film on screen, a rendered file, a
 * cloud film, and at last the bare name. toMatchObject compares only the fields a row lists.
 */
import { expect, test } from 'vitest';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { studioPayload } from './studio-payload.ts';

const job = (jobId: string, name: string, createdAt: number): CloudJob => ({
  jobId,
  name,
  status: 'done',
  createdAt,
  settings: {},
  uploads: [],
  uploadsComplete: true,
  selectedClipsUrl: `clips of ${jobId}`,
});

const own: LegacyProject = { id: 'own', name: 'Own', savedAt: 1 };
const old: LegacyProject = { id: 'old', name: 'Old', savedAt: 2, outputPath: '/old/film.mp4' };
const newest: LegacyProject = { id: 'new', name: 'New', savedAt: 3, outputPath: '/new/film.mp4' };
const jobs = [job('j1', 'Own', 1), job('j2', 'Other', 2)];

// In the third row neither the https address nor the draft path counts as local, so the jobs
// decide: j1 wins by its name Own, although j2 is later. In the fourth, no project is called
// Other, so projectId is null.
test.each<[string, string | null, LegacyProject[], CloudJob[], object]>([
  [
    'the film on screen',
    '/now/film.mp4',
    [own, old],
    jobs,
    { projectId: 'own', outputDir: '/now' },
  ],
  ['the newest film here', null, [own, old, newest], jobs, { projectId: 'new', outputDir: '/new' }],
  [
    'the project’s own cloud film',
    'https://cloud/film.mp4',
    [own, { ...old, outputPath: 'draft://x' }],
    jobs,
    { projectId: 'own', selectedClipsUrl: 'clips of j1' },
  ],
  [
    'a cloud film of no project here without one',
    null,
    [own],
    [job('j2', 'Other', 2)],
    { projectId: null, projectName: 'Other', selectedClipsUrl: 'clips of j2' },
  ],
  ['nothing but its name', null, [own], [], { projectId: 'own', projectName: 'Own' }],
])('the Studio opens %s', (_what, resultPath, projects, known, expected) => {
  // The name is empty, so Own in the last row can only come from the project found by id.
  const current = { id: 'own', name: '', resultPath };
  expect(studioPayload(current, projects, known)).toMatchObject(expected);
});
