/*
 * Checks that HD renders run one at a time, that a film can be asked for again after a failure,
 * and that a failure turns into a toast only once its screen was left. Each test opens a fake page
 * whose renders stay pending until the test ends them, so callers can overlap on purpose. The
 * render state and the job counter live in modules and carry over from test to test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HdRenderResult } from '../../../common/bridge/renders.ts';
import { openMediaPoolPage } from '../../../tests/support/media-pool-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import type { CloudJob } from '../../service/jobs.ts';
import { createHdExport } from './hd-export.ts';
import { renderHdFromSpec, useHdRender } from './hd-render.ts';

beforeEach(() => {
  // A failed render is logged with console.error, so the tests that fail on purpose stay quiet.
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

let count = 0;
const finishedJob = (name: string): CloudJob => {
  // A new id for each job: renderHdFromSpec tells films apart by jobId alone, and two jobs with
  // the same id would join one render.
  count += 1;
  return {
    jobId: `job_${count}`,
    name,
    status: 'done',
    createdAt: 1,
    settings: {},
    uploads: [],
    uploadsComplete: true,
    renderSpecUrl: 'plan',
  };
};

const sources = { clips: {}, songs: [] };
const made = (outPath = '/hd.mp4'): HdRenderResult => {
  return { ok: true, outPath, bytes: 2000, xmlPath: null };
};

/** A back-end whose renders end when the test says so. */
const openPage = () => {
  // One resolver per started render, oldest first; end() takes them in that order.
  const ends: ((result: HdRenderResult) => void)[] = [];
  const renderFromSpec = vi.fn(
    () => new Promise<HdRenderResult>((resolve) => void ends.push(resolve)),
  );
  openMediaPoolPage({
    // With exists false the render really starts; true would return the path at once and never
    // reach renderFromSpec.
    hdOutputPath: async (id) => {
      return { ok: true, outPath: `/${id}.mp4`, exists: false, wasMade: false };
    },
    // Only the recipe loads. An address such as 'gone' fails, which costs the film its timeline
    // but not the render.
    fetchJson: async (url) => (url === 'plan' ? { ok: true, data: {} } : { ok: false, error: '' }),
    renderFromSpec,
  });
  const end = async (result: HdRenderResult) => {
    // The output path and the recipe are awaited before renderFromSpec is called, so its resolver
    // appears some turns later.
    await vi.waitFor(() => expect(ends.length).toBeGreaterThan(0));
    ends.shift()?.(result);
  };
  return { renderFromSpec, end };
};

test('two requests at once never start two renders; only that of the same film joins', async () => {
  const { renderFromSpec, end } = openPage();
  const [job, other] = [{ ...finishedJob('A'), selectedClipsUrl: 'gone' }, finishedJob('B')];
  // All three calls run before any await is resumed: the first claims the render, the second finds
  // its own jobId and joins, the third finds another's.
  const [first, joined, busy] = [job, job, other].map((one) => renderHdFromSpec(one, sources));
  // This settles while the first render is still pending, so a busy answer does not wait for it.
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

test('why an HD film was not made is said elsewhere once its screen was left', async () => {
  const { end } = openPage();
  const error = 'The disk is full. Free some space and try again.';
  const hd = createHdExport();
  const renderInVain = async () => {
    const rendered = hd.render(finishedJob('Maya & Tom'), sources);
    await end({ ok: false, code: 'render_failed', error });
    await rendered;
    expect(hd.state.getState().error).toBe(error);
    return useToastList.getState().map(({ message }) => message);
  };
  const leave = hd.show();
  expect(await renderInVain()).toEqual([]);
  leave();
  expect(await renderInVain()).toEqual([`The HD film of “Maya & Tom” was not made: ${error}`]);
});
