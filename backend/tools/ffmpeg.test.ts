/*
 * Tries the path quoting on a real FFmpeg, and the choice of programs on a described run. Both
 * tests work in one temporary folder, which is removed after each of them, so each makes anew what
 * it needs.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { describeRun } from '../run.ts';
import { filterPath, getFFmpegPaths } from './ffmpeg.ts';
import { runProgram } from './run-program.ts';

/**
 * Quote, colon, comma, brackets and semicolon all mean something in a filter graph. Quoted, `it's:
 * a` becomes `it'\\\''s\: a`: the colon is escaped first, then the quote is closed, escaped and
 * opened again.
 */
const folder = mkdtempSync(join(tmpdir(), "it's: a test, [really];"));
afterEach(() => rmSync(folder, { recursive: true, force: true }));

test('a filter finds a file whose path holds every special character', async () => {
  mkdirSync(folder, { recursive: true });
  const cube = join(folder, 'grade.cube');
  // The smallest table: two points, which leave black and white as they are.
  writeFileSync(cube, 'LUT_1D_SIZE 2\n0 0 0\n1 1 1\n');
  const { ffmpeg } = getFFmpegPaths();
  const picture = join(folder, 'out.png');
  const filter = `lut1d=file=${filterPath(cube)}:interp=linear`;
  const source = ['-f', 'lavfi', '-i', 'color=red:size=16x16'];
  const run = await runProgram(ffmpeg, [...source, '-vf', filter, '-frames:v', '1', picture]);
  expect(run.errors).not.toMatch(/error/i);
  expect(readdirSync(folder)).toContain('out.png');
});

test('only a packaged run uses the programs shipped beside it', () => {
  const resources = join(folder, 'resources');
  mkdirSync(join(resources, 'pipeline/ffmpeg'), { recursive: true });
  const packaged = { ...describeRun({ TOVIX_PACKAGED: '1' }) };
  packaged.folders = { ...packaged.folders, resources };
  expect(getFFmpegPaths(packaged, 'win32').ffmpeg).toMatch(/ffmpeg\.exe$/);
  expect(getFFmpegPaths({ ...packaged, isPackaged: false }).ffmpeg).toBe('ffmpeg');
});
