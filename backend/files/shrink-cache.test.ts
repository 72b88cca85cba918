/*
 * Fills a temporary folder with ten-byte files of chosen ages and checks which ones the cleaning
 * leaves. Its steps build on one another, since each folder is cleaned once per process.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { shrinkCache } from './shrink-cache.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-cache-'));
afterAll(() => rmSync(folder, { recursive: true }));

const write = (name: string, daysOld: number): void => {
  const file = join(folder, name);
  const made = Date.now() / 1000 - daysOld * 86_400;
  writeFileSync(file, '0123456789');
  utimesSync(file, made, made);
};

test('a cache that is too large loses its oldest files once a run, and none of the last month', async () => {
  mkdirSync(join(folder, 'wedding'));
  write('wedding/oldest', 90);
  write('old', 60);
  write('older', 80);
  write('new', 20);
  // Four files make 40 bytes: the two oldest go, and at 20 the loop stops before `old`.
  await shrinkCache(folder, 20);
  expect(readdirSync(folder, { recursive: true }).sort()).toEqual(['new', 'old', 'wedding']);

  write('older', 80);
  await shrinkCache(folder, 20);
  expect(readdirSync(folder)).toContain('older');

  const recent = join(folder, 'wedding');
  write('wedding/new', 20);
  // This path was not cleaned yet, so a limit of 0 is tried, yet 20 days protect the file.
  await shrinkCache(recent, 0);
  expect(readdirSync(recent)).toEqual(['new']);
  await shrinkCache(join(folder, 'none yet'), 0);
});
