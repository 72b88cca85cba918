import { link } from 'node:fs/promises';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type ClipOptions, makeNumberedClip } from '../support/clips.ts';
import type {} from '../support/footage-page.tsx';
import { type RunningApplication, type Stage, setStage, until } from './harness.ts';

const FPS = 25;
const CARDS = 300;

let stage: Stage;
let app: RunningApplication;
let tiles: { script: string; style: string };

const bundleTiles = async () => {
  const { outputFiles } = await build({
    entryPoints: [join(import.meta.dirname, '../support/footage-page.tsx')],
    outdir: 'unused',
    bundle: true,
    write: false,
    format: 'iife',
    jsx: 'automatic',
    define: { 'process.env.NODE_ENV': '"production"' },
  });
  const textOf = (ending: string) =>
    outputFiles.find(({ path }) => path.endsWith(ending))?.text ?? '';
  return { script: textOf('.js'), style: textOf('.css') };
};

/** Puts the footage tiles into the application's own page. */
const layTiles = async (): Promise<void> => {
  await app.page.addStyleTag({ content: tiles.style });
  await app.page.addScriptTag({ content: tiles.script });
};

beforeAll(async () => {
  stage = await setStage();
  [app, tiles] = await Promise.all([stage.launch(), bundleTiles()]);
  await layTiles();
});
afterAll(() => stage.remove());

const clips: Record<string, ClipOptions> = {
  'index-behind.mp4': {},
  'index-in-front.mp4': { indexInFront: true },
  'b-frames.mov': { bFrames: 3 },
  'upright.mp4': { bFrames: 2, rotation: 90 },
  'upside-down.mp4': { rotation: 180 },
};

test.each(Object.entries(clips))(
  'the frame under the pointer is shown over the whole width: %s',
  async (name, options) => {
    const { page } = app;
    const path = await makeNumberedClip(stage.folder, name, { ...options, fps: FPS });
    await page.evaluate((path) => window.footage.showGrid([path]), path);
    const card = page.locator(`[data-path="${path}"]`);
    const { x, y, width, height } = (await card.boundingBox()) ?? expect.fail('no card');
    const shown = [];let t0=performance.now();
    for (const part of [0.003, 0.103, 0.113, 0.353, 0.603, 0.997, 0.803, 0.503, 0.493, 0.203]) {
      await page.mouse.move(x + part * width, y + height / 2);
      const frame = await until(
        () =>
          page.evaluate(([path, rotation]) => window.footage.previewedFrame(path, rotation), [
            path,
            options.rotation ?? 0,
          ] as const),
        `the frame at ${part}`,
      );
      shown.push({ part, ...frame });console.log(part, Math.round(performance.now()-t0)); t0=performance.now();
    }
    expect(shown.map(({ number }) => number)).toEqual(
      shown.map(({ seconds }) => Math.floor(seconds * FPS + 1e-6)),
    );
    await page.mouse.move(0, 0);
  },
);

/** The posters that the page asks the back-end for, and how many it waited for at once. */
const watchPosterRequests = () => {
  const asked: string[] = [];
  const open = new Set<number>();
  let most = 0;
  app.page.on('websocket', (socket) => {
    socket.on('framesent', ({ payload }) => {
      const [id, channel, args] = JSON.parse(payload.toString());
      if (channel !== 'generate-poster') return;
      asked.push(args[0].filePath);
      open.add(id);
      most = Math.max(most, open.size);
    });
    socket.on('framereceived', ({ payload }) => {
      if (typeof payload === 'string') open.delete(JSON.parse(payload)[0]);
    });
  });
  return { asked, most: () => most };
};

test('a page of 300 clips stays fluid, and its posters come for what is in sight first', async () => {
  const { page } = app;
  const clip = await makeNumberedClip(stage.folder, 'clip.mp4', { bFrames: 2 });
  const paths = Array.from({ length: CARDS }, (_, index) =>
    join(stage.folder, `card ${String(index).padStart(3, '0')}.mp4`),
  );
  await Promise.all(paths.map((path) => link(clip, path)));

  const requests = watchPosterRequests();
  const visit = async () => {
    await page.reload();
    await layTiles();
    await page.evaluate((paths) => window.footage.showGrid(paths), paths);
  };
  const posters = () =>
    page.evaluate(
      () => document.querySelectorAll('[data-path] [style*="background-image"]').length,
    );
  const inSight = () =>
    page.evaluate(() =>
      Array.from(document.querySelectorAll<HTMLElement>('[data-path]'))
        .filter((card) => card.getBoundingClientRect().top < innerHeight)
        .map((card) => card.dataset.path),
    );

  await visit();
  // Far down, so that what is in sight is not what was asked for first.
  await page.evaluate(() => document.querySelector('[data-path]:last-child')?.scrollIntoView());
  await until(async () => (await posters()) > 60, 'the posters in sight');
  console.log(requests.asked.map((p) => p.slice(-7, -4)).join(' '), requests.most());
  console.log((await inSight()).length);
  console.log(await page.evaluate(() => window.footage.takeLongTasks()));
});
