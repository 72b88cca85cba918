/*
 * Runs renderNextHdInBackground against a page with a faked desktop bridge and checks which
 * finished job it renders, in what order, and from which clips and songs. Each test puts its jobs
 * and projects straight into the useProjectsAndJobs store, calls the function once for every
 * render it may make, and then reads the requests that the fake renderer recorded. The set of
 * tried jobs belongs to the tested module and outlasts a single test, so nothing here resets it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HdRenderRequest, HdRenderResult } from '../../common/bridge/renders.ts';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import { openMediaPoolPage } from '../../tests/support/media-pool-page.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import type { CloudJob } from '../service/jobs.ts';
import { renderNextHdInBackground } from './background-hd.ts';

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

let count = 0;
/** Each test has jobs of its own: the page remembers which ones it tried. */
const finishedJob = (name: string, createdAt = 1): CloudJob => {
  count += 1;
  return {
    ...{ jobId: `job_${count}`, name, status: 'done', createdAt, settings: {} },
    ...{ uploads: [], uploadsComplete: true, renderSpecUrl: 'plan' },
  };
};

/** A back-end that knows these HD films, and cannot make others. */
const openPage = (known: Record<string, 'there' | 'archived'> = {}) => {
  // Fails with a code other than 'busy', so the job stays marked as tried; after 'busy' the next
  // pass would take it up again.
  const renderFromSpec = vi.fn(async (_: HdRenderRequest): Promise<HdRenderResult> => {
    return { ok: false, code: 'render_failed', error: 'disk' };
  });
  const asked: string[] = [];
  openMediaPoolPage({
    hdOutputPath: async (id) => {
      asked.push(id);
      // 'there' gives exists and wasMade, 'archived' gives wasMade alone, and an unknown id gives
      // neither, which is the one answer that leads to a render.
      const [exists, wasMade] = [known[id] === 'there', id in known];
      return { ok: true, outPath: `/${id}.mp4`, exists, wasMade };
    },
    fetchJson: async (url) => (url === 'plan' ? { ok: true, data: {} } : { ok: false, error: '' }),
    renderFromSpec,
  });
  return { renderFromSpec, asked };
};

const clip = { path: '/a.mp4', name: 'a.mp4' };

test('in the background each film is tried once, the newest first, and never one that was ever made', async () => {
  const [there, archived] = [finishedJob('there', 5), finishedJob('archived', 4)];
  const page = openPage({ [there.jobId]: 'there', [archived.jobId]: 'archived' });
  const [elsewhere, newer, older] = [3, 2, 1].map((time) => finishedJob(`film ${time}`, time));
  // The list is not in order of createdAt, so the expected sequence has to come from the sorting
  // in the tested code.
  const jobs = [older, there, newer, archived, elsewhere].filter((job) => job !== undefined);
  const projects = jobs
    .filter((job) => job !== elsewhere)
    .map(({ jobId }): LegacyProject => ({ cloudJobId: jobId, mpClips: [clip] }));
  useProjectsAndJobs.setState({ jobs, projects });

  const rendered: number[] = [];
  for (let pass = 0; pass < 3; pass++) {
    // The second call finds the first still looking and returns at once, so a pass makes one
    // render at most.
    await Promise.all([renderNextHdInBackground(), renderNextHdInBackground()]);
    rendered.push(page.renderFromSpec.mock.calls.length);
  }
  // Pass one looks up the films of times 5 and 4, skips the one of time 3 for want of a project,
  // and renders time 2. Pass two renders time 1, and pass three finds nothing left.
  expect(rendered).toEqual([1, 2, 2]);
  // The list of jobs changes every few seconds: one that was found is not looked for again.
  expect(page.asked.filter((id) => id === there.jobId)).toHaveLength(1);
  expect(page.renderFromSpec.mock.calls.map(([request]) => request)).toMatchObject([
    { outPath: `/${newer?.jobId}.mp4` },
    { outPath: `/${older?.jobId}.mp4` },
  ]);
});

test.each<[string, LegacyProject[]]>([
  ['two projects of one name', [{ name: 'Noa & Dan' }, { name: 'Noa & Dan' }]],
  ['a project with another film', [{ name: 'Noa & Dan', cloudJobId: 'job_other' }]],
])('no couple’s film is made of another’s footage: %s', async (_what, projects) => {
  const { renderFromSpec } = openPage();
  // With clips in each project, a refusal must come from matching job and project, not from an
  // empty clip list.
  const withClips = projects.map((project) => ({ ...project, mpClips: [clip] }));
  useProjectsAndJobs.setState({ jobs: [finishedJob('Noa & Dan')], projects: withClips });
  await renderNextHdInBackground();
  expect(renderFromSpec).not.toHaveBeenCalled();
});

const song = (track: 1 | 2, path: string) => ({
  ...{ track, path, name: path, inSec: 0, outSec: 9, tlStartSec: 0, fadeInSec: 0, fadeOutSec: 0 },
});

test('a film is made with the songs and clips that it had, whatever its project has now', async () => {
  const { renderFromSpec } = openPage();
  const [first, second] = [finishedJob('first', 2), finishedJob('second', 1)];
  const made = { clips: { 'a.mp4': '/old/a.mp4' }, songs: [song(2, '/old.mp3')] };
  const settings = {
    ...{ songFilename: 'a.mp3', song2Filename: 'gone.mp3' },
    ...{ songTrimStart: 3, songTrimEnd: 8 },
  };
  // The first job has a record in madeFilms; the second has only its settings, where 'a.mp3' now
  // lies on track 2 and 'gone.mp3' on neither track.
  const project: LegacyProject = {
    ...{ cloudJobId: second.jobId, mpClips: [clip], madeFilms: { [first.jobId]: made } },
    ...{ songPath: '/b.mp3', song2Path: '/a.mp3', song2Duration: 60 },
  };
  useProjectsAndJobs.setState({ jobs: [first, { ...second, settings }], projects: [project] });
  await renderNextHdInBackground();
  await renderNextHdInBackground();
  expect(renderFromSpec.mock.calls.map(([request]) => request)).toMatchObject([
    { clipMap: made.clips, song1Path: null, song2Path: '/old.mp3' },
    // Made by a version without such records: its job tells which songs it had.
    { clipMap: { 'a.mp4': '/a.mp4' }, song1Path: '/a.mp3', song2Path: null },
  ]);
});
