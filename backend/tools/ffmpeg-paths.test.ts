/*
 * Checks the choice between shipped programs and those found by bare name, with a temporary folder
 * in the place of the resources.
 */
import { mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { describeRun } from '../run.ts';
import { getFFmpegPaths } from './ffmpeg-paths.ts';

const resources = mkdtempSync(join(tmpdir(), 'tovix-resources-'));
afterAll(() => removeFolder(resources));

test('only a packaged run uses the programs shipped beside it', () => {
  // The empty folder is enough, because only its existence is looked at.
  mkdirSync(join(resources, 'pipeline/ffmpeg'), { recursive: true });
  const packaged = { ...describeRun({ TOVIX_PACKAGED: '1' }) };
  packaged.folders = { ...packaged.folders, resources };
  // The platform is passed in, so the Windows ending is tested on every system.
  expect(getFFmpegPaths(packaged, 'win32').ffmpeg).toMatch(/ffmpeg\.exe$/);
  expect(getFFmpegPaths({ ...packaged, isPackaged: false }).ffmpeg).toBe('ffmpeg');
});
