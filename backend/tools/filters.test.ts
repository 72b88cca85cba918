/*
 * Has FFmpeg itself read a colour table through a quoted path, since only its own parser can tell
 * whether the escaping holds at every level.
 */
import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { filterPath } from './filters.ts';
import { runFFmpeg } from './run-ffmpeg.ts';

/**
 * The name holds the characters that separate options, filters and chains, and the quote that
 * would end the value.
 */
const folder = mkdtempSync(join(tmpdir(), "it's: a test, [really];"));
afterAll(() => removeFolder(folder));

test('a filter finds a file whose path holds every special character', async () => {
  const cube = join(folder, 'grade.cube');
  writeFileSync(cube, 'LUT_1D_SIZE 2\n0 0 0\n1 1 1\n');
  const filter = `lut1d=file=${filterPath(cube)}:interp=linear`;
  const output = ['-vf', filter, '-frames:v', '1', join(folder, 'out.png')];
  const { log } = await runFFmpeg({ inputs: [{ lavfi: 'color=red:size=16x16' }], output });
  // An empty log shows that FFmpeg had nothing to complain of; the picture's presence shows that
  // the graph ran.
  expect(log).toBe('');
  expect(readdirSync(folder)).toContain('out.png');
});
