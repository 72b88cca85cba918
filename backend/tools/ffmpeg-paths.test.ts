import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { describeRun } from '../run.ts';
import { getFFmpegPaths } from './ffmpeg-paths.ts';

const resources = mkdtempSync(join(tmpdir(), 'tovix-resources-'));
afterAll(() => rmSync(resources, { recursive: true, force: true }));

test('only a packaged run uses the programs shipped beside it', () => {
  mkdirSync(join(resources, 'pipeline/ffmpeg'), { recursive: true });
  const packaged = { ...describeRun({ TOVIX_PACKAGED: '1' }) };
  packaged.folders = { ...packaged.folders, resources };
  expect(getFFmpegPaths(packaged, 'win32').ffmpeg).toMatch(/ffmpeg\.exe$/);
  expect(getFFmpegPaths({ ...packaged, isPackaged: false }).ffmpeg).toBe('ffmpeg');
});
