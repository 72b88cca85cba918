/*
 * Checks the tile layout for films of several lengths, then sends real requests through the
 * channel on a generated clip. The first request has to build the sheet, the second has to answer
 * from the cache without telling the page again, and a damaged meta file has to lead to a new
 * build.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { ShellWindow } from '../../shell/types.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { makeMedia, video } from '../../tests/support/media.ts';
import { filmstripChannels, planSheet } from './filmstrips.ts';

test.each([
  [0.1, 4, 1, 1, 1],
  [2, 4, 8, 8, 1],
  [200, 0.5, 100, 100, 1],
  [3600, 0.5, 1800, 100, 18],
])('%d seconds make %d frames a second on a sheet', (duration, rate, frameCount, cols, rows) => {
  expect(planSheet(duration)).toEqual({ rate, frameCount, cols, rows });
});

test('a filmstrip is made once, told to the main window, and made again when it broke', async () => {
  const { page, pushed } = testCaller();
  const app = testApplication({ mainWindow: () => ({ page }) as ShellWindow });
  afterAll(app.remove);
  const filePath = await makeMedia(app.folders.application, 'clip.mp4', ...video(1, '640x360'));
  const call = callerOf(app, filmstripChannels);
  // A duration of 0 does not count as given, so the length is probed: one second at 4 frames a
  // second gives the 4 tiles below.
  const ask = (clipId: string) => call('generate-filmstrip', { filePath, clipId, duration: 0 });

  const meta = await ask('first');
  if (!meta) throw new Error('No filmstrip');
  expect(meta).toMatchObject({
    ...{ frameCount: 4, cols: 4, rows: 1, clipId: 'first' },
    ...{ thumbWidth: 320, thumbHeight: 180, spriteWidth: 1280, spriteHeight: 180 },
  });
  const sizeArgs = ['-v', 'error', '-show_entries', 'stream=width,height', '-of', 'csv=p=0'];
  const size = execFileSync('ffprobe', [...sizeArgs, meta.spritePath]).toString();
  expect(size.trim()).toBe('1280,180');
  // Even the clipId stays 'first', as the stored meta is returned unchanged.
  expect(await ask('second')).toEqual(meta);
  expect(pushed).toEqual([['filmstrip-ready', { clipId: 'first', meta }]]);

  // JSON cut off in the middle fails to parse, which counts as no sheet at all.
  writeFileSync(join(dirname(meta.spritePath), 'meta.json'), '{"spritePath":"/ca');
  expect((await ask('third'))?.clipId).toBe('third');
});
