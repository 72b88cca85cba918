/*
 * Runs the picture cache on a fresh temporary folder for each test: what pruning removes, and
 * which folder belongs to a source and its rotation. Ages are made by setting file times back, so
 * nothing has to wait.
 */
import { existsSync, mkdirSync, mkdtempSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { createThumbnailCache, filmstripCachePath } from './thumbnail-cache.ts';

const DAY = 86_400_000;
const WORK = '0a1b2c3d-0a1b-4c2d-8e3f-0a1b2c3d4e5f.part.jpg';
let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'tovix-cache-'));
});
afterEach(() => removeFolder(root));

/** A folder of the cache whose files are 100 bytes each, last used so many days ago. */
const fill = (name: string, days: number, files = ['poster.jpg', 'sprite.jpg']): string => {
  const folder = join(root, name);
  const time = (Date.now() - days * DAY) / 1000;
  mkdirSync(folder);
  for (const file of files) {
    writeFileSync(join(folder, file), 'x'.repeat(100));
    utimesSync(join(folder, file), time, time);
  }
  // Comes last because writing files renews the folder's own time, and the latest time of folder
  // and files counts as the last use.
  utimesSync(folder, time, time);
  return folder;
};
const letters = (letter: string): string => letter.repeat(32);
const isLeft = (folder: string): boolean => existsSync(join(folder, 'poster.jpg'));

test('pruning takes what was used longest ago, and never what was used of late', async () => {
  const cache = createThumbnailCache(root, { maxBytes: 900, targetBytes: 500, minAgeMs: 7 * DAY });
  // Counts as 300 bytes, since notes.txt is no file of the cache. With three folders of 200 the
  // total is 900, which is not above the limit, so the first pruning takes nothing.
  const oldest = fill(letters('a'), 30, ['poster.jpg', 'poster_12.jpg', 'notes.txt', WORK]);
  const old = fill(letters('b'), 20);
  const touched = fill(letters('c'), 40);
  const recent = fill(letters('d'), 1);
  const foreign = fill('a'.repeat(31), 50);
  await cache.prune();
  expect([oldest, old, touched, recent].every(isLeft)).toBe(true);

  // Brings the total to 1100. Pruning then removes a, b and e, leaving 800, 600 and 400, and stops
  // below 500.
  fill(letters('e'), 8);
  cache.touch(join(touched, 'poster.jpg'));
  // Too deep to be a picture of the cache, so this does not renew b.
  cache.touch(join(root, letters('b'), 'deeper', 'poster.jpg'));
  await vi.waitUntil(() => Date.now() - statSync(touched).mtimeMs < DAY);
  await cache.prune();
  expect(existsSync(join(oldest, WORK))).toBe(false);
  expect(existsSync(join(oldest, 'notes.txt'))).toBe(true);
  expect([oldest, old, touched, recent, foreign].map(isLeft)).toEqual([
    false,
    false,
    true,
    true,
    true,
  ]);
  expect(isLeft(join(root, letters('e')))).toBe(false);
});

test('pictures of an older release move to the folder of today', () => {
  const cache = createThumbnailCache(root);
  const today = filmstripCachePath('/card/a.mp4', null, cache);
  const older = filmstripCachePath('/card/a.mp4:auto', null, cache);
  // Made after both paths were worked out, so the next request is the first to find the older
  // folder and rename it.
  mkdirSync(older);
  writeFileSync(join(older, 'poster.jpg'), 'x');
  expect(filmstripCachePath('/card/a.mp4', undefined, cache)).toBe(today);
  expect(isLeft(today)).toBe(true);
  // A rotation of 0 differs from none, and -90 is not folded into 270.
  const folders = [null, 0, 270, -90].map((turn) => filmstripCachePath('/card/a.mp4', turn, cache));
  expect(new Set(folders).size).toBe(4);
});
