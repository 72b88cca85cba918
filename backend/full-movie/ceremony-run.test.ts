/*
 * Runs the ceremony channels against small shell scripts in place of the engine, and against a
 * local server in place of the one that holds finished cuts. Each test ships the script it needs,
 * starts a run and compares the reply with the states pushed to the main window. The state
 * outlives a run, so the tests share it and go one after another.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ZazeRunState } from '../../common/bridge/full-movie.ts';
import type { ShellWindow, WindowOptions } from '../../shell/types.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { ceremonyRunChannels } from './ceremony-run.ts';
import { watchCutChannels } from './watch-cut.ts';

const main = testCaller();
const loaded: string[] = [];
const app = testApplication({
  mainWindow: () => ({ page: main.page }) as ShellWindow,
  // Loads nothing, but notes each address together with whether the window would be allowed to go
  // there.
  openWindow: async ({ mayNavigate }: WindowOptions) =>
    ({
      load: async (address: string) => loaded.push(`${mayNavigate(address)} ${address}`),
    }) as never as ShellWindow,
});
afterAll(app.remove);
const call = callerOf(app, (app) => ({ ...ceremonyRunChannels(app), ...watchCutChannels(app) }));

/** An engine that is a shell script. */
const shipEngine = (script: string) =>
  writeFileSync(join(app.folders.resources, 'pipeline/zaze_multicam'), `#!/bin/sh\n${script}\n`, {
    mode: 0o755,
  });
beforeAll(() => mkdirSync(join(app.folders.resources, 'pipeline'), { recursive: true }));

const states = () =>
  main.pushed.flatMap(([event, state]) => (event === 'zaze-state' ? [state as ZazeRunState] : []));

test('the engine is told the cameras, and tells how far it is and what it made', async () => {
  shipEngine(
    [
      'echo "ZAZE_PROGRESS 42 cutting"; echo "ZAZE_PROGRESS 43"',
      'printf \'{"video":"/cut.mp4","told":%s,"room":%s}\' "$ZAZE_CAMERAS_JSON" "$ZAZE_AMBIENCE_JSON" > "$OUTPUT_DIR/zaze_result.json"',
    ].join('\n'),
  );
  // The third camera has only an empty path and is left out. The first names no role and becomes
  // the primary one; the second keeps its own.
  const cameras = [{ files: ['/a.mp4'] }, { role: 'angle', files: ['/b.mp4'] }, { files: [''] }];
  const run = await call('run-zaze', { cameras, ambienceFiles: ['/card/b.mp4'] });
  const told = [
    { id: 'cam_0', name: 'Camera 1', role: 'primary', files: ['/a.mp4'] },
    { id: 'cam_1', name: 'Camera 2', role: 'angle', files: ['/b.mp4'] },
  ];
  expect(run).toMatchObject({ code: 0, error: null, result: { told, room: ['b.mp4'] } });
  // Of the two progress lines only the 42 makes a state of its own. The last state comes from the
  // end of the run.
  expect(states().map(({ status, pct }) => [status, pct])).toEqual([
    ...[
      ['processing', 0],
      ['processing', 42],
      ['done', 100],
    ],
  ]);
});

// The first engine reports an error, whose own words must not reach the screen. The second ends
// with code 0 but leaves no result, which counts as a failure too.
test.each([
  {
    script: 'echo "ZAZE_ERROR model xyz"; exit 1',
    error: 'The cut did not finish. Please try again.',
  },
  { script: 'exit 0', error: 'The cut did not finish' },
])('an engine that does "$script" fails in words of ours', async ({ script, error }) => {
  shipEngine(script);
  await call('run-zaze', {});
  expect(await call('zaze-state')).toMatchObject({ status: 'error', stage: 'Failed', error });
});

test('one ceremony is cut at a time, and a cancelled one stays so', async () => {
  shipEngine('echo "ZAZE_PROGRESS 5 cutting"; sleep 100');
  const run = call('run-zaze', {});
  // Progress shows that the process has started; before that a cancel would find nothing to stop
  // and return false.
  await expect.poll(async () => (await call('zaze-state')).pct).toBe(5);
  await expect(call('run-zaze', {})).rejects.toThrow('A ceremony cut is already running');
  expect(await call('zaze-cancel')).toBe(true);
  // A killed process has no exit code, and yet the run must end as cancelled, not as failed.
  expect(await run).toMatchObject({ code: null, result: null });
  expect(await call('zaze-state')).toMatchObject({ status: 'cancelled', stage: 'Cancelled' });
  expect(await call('zaze-cancel')).toBe(false);
});

test('a finished cut is downloaded once, and plays in a window of its own', async () => {
  let asked = 0;
  const server = createServer((_request, response) => {
    asked++;
    response.end('film');
  });
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
  const url = `http://localhost:${(server.address() as AddressInfo).port}/cut.mp4`;
  const cache = () => call('zaze-cache-proxy', { url, jobId: 'job_1' });
  // Two requests at the same moment share one download, and a third that comes later finds the
  // file. The server therefore hears a single request.
  const replies = [...(await Promise.all([cache(), cache()])), await cache()];
  server.close();
  const path = join(app.folders.userData, 'zaze_cache/job_1.mp4');
  expect(replies).toEqual(Array(3).fill({ ok: true, path }));
  expect(asked).toBe(1);
  expect(await call('zaze-cache-proxy', { url, jobId: '../job' })).toEqual({ ok: false });

  // The title loses its angle brackets and ampersand, which leaves two spaces in a row, while
  // quotes in the address are escaped so that they cannot end the src attribute.
  await call('zaze-watch', { url: `${url}?a="b"`, title: '<b>Dana & Noa</b>' });
  const page = decodeURIComponent(loaded[0] ?? '');
  expect(page).toMatch(/^true data:text\/html/);
  expect(page).toContain('<title>bDana  Noa/b</title>');
  expect(page).toContain(`src="${url}?a=&#34;b&#34;"`);
});
