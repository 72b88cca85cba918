/*
 * Compares clips with the contact sheets made of them, inside the application's own page. A
 * bundled helper is put into that page first, because the comparison is called on its window;
 * paths go in, and mismatches and sheet sizes come back.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import { bundleForPage } from '../support/page-bundle.ts';
import type {} from '../support/scan-page.ts';
import { type RunningApplication, type Stage, setStage } from './harness.ts';

let stage: Stage;
let app: RunningApplication;
let clips: string[];

beforeAll(async () => {
  stage = await setStage();
  const folder = join(stage.folder, 'long');
  await mkdir(folder);
  const [running, addScanning, short, long] = await Promise.all([
    stage.launch(),
    bundleForPage('scan-page.ts'),
    makeColourClips(stage.folder, 5, { seconds: 1 }),
    makeColourClips(folder, 1, { seconds: 25, fps: 2 }),
  ]);
  app = running;
  // Each of another colour.
  clips = [...short.slice(1), ...long];
  // The bundle yields a function that needs a running page, so it is called after the launch.
  await addScanning(app.page);
});
afterAll(() => stage.remove());

test('every clip and range has its row of stills on the sheets, with a caption', async () => {
  // Seven rows, at three to a sheet, fill two sheets and begin a third.
  const sheets = await app.page.evaluate((paths) => window.scanning.compare(paths), clips);
  // Four clips and the three ranges of a long one: the last sheet has one row.
  expect(sheets).toEqual({ wrong: [], sizes: Array.from({ length: 3 }, () => [1920, 1200]) });
});
