import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HdRenderResult } from '../../../common/bridge/renders.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { openMediaPoolPage } from '../../../tests/support/media-pool-page.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { useProjectsAndJobs } from '../jobs/projects-and-jobs.ts';
import { renderHdFromSpec, renderNextHdInBackground, useHdRender } from './hd-render.ts';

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
    jobId: `job_${count}`,
    name,
    status: 'done',
    createdAt,
    settings: {},
    uploads: [],
    uploadsComplete: true,
    renderSpecUrl: 'plan',
  };
};

const sources = { clipMap: {} };
const made = (outPath = '/hd.mp4'): HdRenderResult => {
  return { ok: true, outPath, bytes: 2000, xmlPath: null };
};

/** A back-end whose renders end when the test says so. */
const openPage = ({ existing = [] as string[] } = {}) => {
  const ends: ((result: HdRenderResult) => void)[] = [];
  const renderFromSpec = vi.fn(
    () => new Promise<HdRenderResult>((resolve) => void ends.push(resolve)),
  );
  const asked: string[] = [];
  openMediaPoolPage({
    hdOutputPath: async (id) => {
      asked.push(id);
      return { ok: true, outPath: `/${id}.mp4`, exists: existing.includes(id) };
    },
    fetchJson: async (url) => (url === 'plan' ? { ok: true, data: {} } : { ok: false, error: '' }),
    renderFromSpec,
  });
  const end = async (result: HdRenderResult) => {
    await vi.waitFor(() => expect(ends.length).toBeGreaterThan(0));
    ends.shift()?.(result);
  };
  return { renderFromSpec, end, asked };
};

test('two requests at once never start two renders; only that of the same film joins', async () => {
  const { renderFromSpec, end } = openPage();
  const [job, other] = [{ ...finishedJob('A'), selectedClipsUrl: 'gone' }, finishedJob('B')];
  const [first, joined, busy] = [job, job, other].map((one) => renderHdFromSpec(one, sources));
  expect(await busy).toMatchObject({ ok: false, code: 'busy' });
  await end(made());
  expect([await first, await joined]).toEqual([made(), made()]);
  expect(renderFromSpec).toHaveBeenCalledOnce();
  expect(useHdRender.getState()).toMatchObject({ phase: 'done', jobId: job.jobId, pct: 100 });
});

test('after a failure the film can be asked for again', async () => {
  const { renderFromSpec, end } = openPage();
  const job = finishedJob('A');
  const missing: HdRenderResult = {
    ok: false,
    code: 'missing_files',
    error: '1 source file is missing',
    missing: ['a.mp4'],
  };
  const first = renderHdFromSpec(job, sources);
  await end(missing);
  expect(await first).toEqual(missing);
  expect(useHdRender.getState()).toMatchObject({ phase: 'idle', jobId: null });
  const second = renderHdFromSpec(job, sources);
  await end(made());
  expect(await second).toEqual(made());
  expect(renderFromSpec).toHaveBeenCalledTimes(2);
});

const clip = { path: '/a.mp4', name: 'a.mp4' };

test('in the background each film is tried once, the newest first, and never one that is there', async () => {
  const there = finishedJob('there', 4);
  const { renderFromSpec, end, asked } = openPage({ existing: [there.jobId] });
  const [elsewhere, newer, older] = [3, 2, 1].map((time) => finishedJob(`film ${time}`, time));
  const jobs = [older, there, newer, elsewhere].filter((job) => job !== undefined);
  const projects = jobs
    .filter((job) => job !== elsewhere)
    .map(({ jobId }): LegacyProject => ({ cloudJobId: jobId, mpClips: [clip] }));
  useProjectsAndJobs.setState({ jobs, projects });

  const rendered: number[] = [];
  for (let pass = 0; pass < 3; pass++) {
    const running = Promise.all([renderNextHdInBackground(), renderNextHdInBackground()]);
    if (pass < 2) await end({ ok: false, code: 'render_failed', error: 'disk' });
    await running;
    rendered.push(renderFromSpec.mock.calls.length);
  }
  expect(rendered).toEqual([1, 2, 2]);
  // The list of jobs changes every few seconds: one that was found is not looked for again.
  expect(asked.filter((id) => id === there.jobId)).toHaveLength(1);
  const places = renderFromSpec.mock.calls.map(([request]: unknown[]) => request);
  expect(places).toMatchObject([
    { outPath: `/${newer?.jobId}.mp4` },
    { outPath: `/${older?.jobId}.mp4` },
  ]);
});

test.each<[string, LegacyProject[]]>([
  ['two projects of one name', [{ name: 'Noa & Dan' }, { name: 'Noa & Dan' }]],
  ['a project with another film', [{ name: 'Noa & Dan', cloudJobId: 'job_other' }]],
])('no couple’s film is made of another’s footage: %s', async (_what, projects) => {
  const { renderFromSpec } = openPage();
  const withClips = projects.map((project) => ({ ...project, mpClips: [clip] }));
  useProjectsAndJobs.setState({ jobs: [finishedJob('Noa & Dan')], projects: withClips });
  await renderNextHdInBackground();
  expect(renderFromSpec).not.toHaveBeenCalled();
});
