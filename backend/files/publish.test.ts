/*
 * Publishes one target from two overlapping calls and checks that each result appears whole and no
 * work file remains.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { publishFile } from './publish.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-publish-'));
afterAll(() => removeFolder(folder));

test('a file that is made twice at once is whole, whoever is done first', async () => {
  const target = join(folder, 'cut.mp4');
  await publishFile(target, async (work) => {
    writeFileSync(work, 'the slow one’s');
    // Nesting fixes the order without timers: the inner call starts and ends while the outer one
    // has written its work file but not published it.
    await publishFile(target, async (other) => writeFileSync(other, 'the quick one’s'));
    expect(readFileSync(target, 'utf8')).toBe('the quick one’s');
  });
  // The last to finish wins, though it began first.
  expect(readFileSync(target, 'utf8')).toBe('the slow one’s');
  expect(readdirSync(folder)).toEqual(['cut.mp4']);
});
