/*
 * Measures how long work holds up the application's page, with ownPageTask around each action and
 * 50 as the limit. The first test is the counter-proof: a plain loop must come out above 50, or
 * the low numbers of the other two would prove nothing. Those add a bundle to the same page, call
 * what it puts on window and measure while it works. Stage and application are shared by the
 * tests.
 */
import { link } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import { type RunningApplication, type Stage, setStage } from '../app/harness.ts';
import { makeNumberedClip } from '../support/clips.ts';
import type {} from '../support/footage-page.tsx';
import { bundleForPage } from '../support/page-bundle.ts';
import { ownPageTask } from '../support/page-tasks.ts';
import type {} from '../support/scan-page.ts';

let stage: Stage;
let app: RunningApplication;

beforeAll(async () => {
  stage = await setStage();
  app = await stage.launch();
});
afterAll(() => stage.remove());

test('work that holds the page up is noticed', async () => {
  const compute = () =>
    app.page.evaluate(() => {
      let sum = 0;
      // The `| 0` keeps the sum a 32-bit integer, and returning it gives the loop a result that is
      // used, so the engine has no ground to drop it.
      for (let index = 0; index < 4e8; index++) sum = (sum * 31 + index) | 0;
      return sum;
    });
  expect(await ownPageTask(app.page, compute)).toBeGreaterThan(50);
});

/** Scrolls down and up again with the pointer passing over the cards. */
const wander = async (page: Page): Promise<void> => {
  for (const step of [300, 300, 300, -300, -300, -300]) {
    await page.mouse.wheel(0, step);
    // Each wheel step is followed by 15 moves, from (50, 305) to (890, 389).
    for (let x = 50; x < 950; x += 60) await page.mouse.move(x, 300 + x / 10);
  }
};

test('scrolling and hovering stay fluid among 300 clips', async () => {
  const { page } = app;
  const clip = await makeNumberedClip(stage.folder, 'clip.mp4', { bFrames: 2 });
  const paths = Array.from({ length: 300 }, (_, index) => join(stage.folder, `card-${index}.mp4`));
  // Hard links give 300 paths to one clip's data without copying it.
  await Promise.all(paths.map((path) => link(clip, path)));
  await (await bundleForPage('footage-page.tsx'))(page);
  await page.setViewportSize({ width: 1024, height: 680 });
  await page.evaluate((paths) => window.footage.showGrid(paths), paths);
  // One picture must be there before the measurement begins, or the pointer might pass over a grid
  // still empty.
  await page.locator('[data-path] [style*="background-image"]').first().waitFor();
  expect(await ownPageTask(page, () => wander(page))).toBeLessThan(50);
});

test('while many sheets are drawn the page answers its user', async () => {
  const clips = await makeColourClips(stage.folder, 5, { seconds: 1 });
  await (await bundleForPage('scan-page.ts'))(app.page);
  const draw = () => app.page.evaluate((paths) => window.scanning.draw(paths, 12), clips);
  expect(await ownPageTask(app.page, draw)).toBeLessThan(50);
});
