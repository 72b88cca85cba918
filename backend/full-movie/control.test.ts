/*
 * Checks what the cancel channels do when nothing runs and when a process does, and how a ceremony
 * run's state reaches the main window and its project file. Sleeping processes are put where the
 * engines would be, so only the signals count. The state, the slots and the pushed events are
 * shared, so the test that expects an idle state and no events has to come first.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { ShellWindow } from '../../shell/types.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { pipelineChannels } from '../pipeline/pipeline-channels.ts';
import { studioExportChannels } from '../studio/studio-export.ts';
import { slots } from '../tools/children.ts';
import { ceremonyHdRenderChannels } from './ceremony-hd-render.ts';
import { ceremonyEngine, ceremonyRunChannels, publishZazeState } from './ceremony-run.ts';
import { wholeFilmExportChannels } from './whole-film-export.ts';

/**
 * Stands for the main window's page, so it receives what a run pushes, whoever called.
 */
const main = testCaller();
const app = testApplication({ mainWindow: () => ({ page: main.page }) as ShellWindow });
afterAll(app.remove);
const call = callerOf(app, (app) => ({
  ...pipelineChannels(app),
  ...studioExportChannels(app),
  ...ceremonyRunChannels(app),
  ...ceremonyHdRenderChannels(app),
  ...wholeFilmExportChannels(app),
}));

/**
 * Detached, it leads a process group of its own, so a signal to that group does not reach the test
 * runner.
 */
const work = () => spawn('sleep', ['60'], { detached: true });
/**
 * An exit event carries the code and then the signal. Listening has to begin before the
 * cancelling, or the exit could be missed.
 */
const ended = async (child: ChildProcess) => (await once(child, 'exit'))[1];

// The answers differ by channel: the exports and the render say ok, while the pipeline and the
// ceremony say false when nothing was running.
test('nothing to cancel is no failure', async () => {
  expect(await call('studio-export-cancel')).toEqual({ ok: true });
  expect(await call('full-movie-export-cancel')).toEqual({ ok: true });
  expect(await call('zaze-render-hd-cancel')).toEqual({ ok: true });
  expect(await call('cancel-pipeline')).toBe(false);
  expect(await call('zaze-cancel')).toBe(false);
  expect(main.pushed).toEqual([]);
  expect(await call('zaze-state')).toMatchObject({ status: 'idle', stage: '', projectId: null });
});

test('cancelling ends what runs', async () => {
  const pipeline = work();
  slots.pipelineProcess = pipeline;
  const signal = ended(pipeline);
  expect(await call('cancel-pipeline')).toBe(true);
  expect(await signal).toBe('SIGTERM');
});

test('a ceremony run is told to the main window and kept in its project', async () => {
  const file = join(app.folders.userData, 'saved_projects/wedding.json');
  mkdirSync(dirname(file), { recursive: true });
  const stored = { ownerId: app.signedIn.owner, name: 'Dana', zaze: { chapters: [] } };
  writeFileSync(file, JSON.stringify(stored));
  const before = await call('zaze-state');
  publishZazeState(app, { status: 'processing', projectId: 'wedding', stage: 'Starting…' });
  // Looked at only after the publishing, so an answer already given must not change with the
  // state.
  expect(before.status).toBe('idle');
  const engine = work();
  ceremonyEngine.process = engine;
  const signal = ended(engine);
  expect(await call('zaze-cancel')).toBe(true);
  // The ceremony's engine is killed outright, while the pipeline above is asked to end.
  expect(await signal).toBe('SIGKILL');
  // One pair comes from the start and one from the cancelling, so each change of state also
  // announces the changed project.
  expect(main.pushed.map(([event]) => event)).toEqual([
    ...['zaze-state', 'projects-changed'],
    ...['zaze-state', 'projects-changed'],
  ]);
  expect(main.pushed[2]?.[1]).toMatchObject({ status: 'cancelled', stage: 'Cancelling…' });

  // Names no project, so the one from the start still holds, and the result lands in its file
  // beside the chapters already there.
  publishZazeState(app, { status: 'done', result: { video: '/film.mp4' } });
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    name: 'Dana',
    status: 'done',
    outputPath: '/film.mp4',
    xmlPath: null,
    zaze: { chapters: [], result: { video: '/film.mp4' }, runState: { status: 'done' } },
  });

  // The project now belongs to someone else than who is signed in, so the error is not written and
  // the file still says done.
  app.signedIn.owner = 'usr_other';
  publishZazeState(app, { status: 'error' });
  expect(JSON.parse(readFileSync(file, 'utf8')).status).toBe('done');
});
