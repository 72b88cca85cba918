/*
 * Fills a folder with files that claim 2 GB each and were last used at chosen hours, then tells
 * makeRoom how much is free instead of asking the disk. The caches and held files are registered
 * before the first call, and the calls build on each other: each finds what the one before has
 * left.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { addCache, holdCached, makeRoom } from './disk-room.ts';

const GB = 1e9;
const HOUR = 3600;

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tovix-room-'));
});
afterEach(() => removeFolder(folder));

/** Takes no room itself. */
const place = (name: string, hoursUnused: number): string => {
  const file = join(folder, name);
  mkdirSync(join(file, '..'), { recursive: true });
  writeFileSync(file, '');
  // Stretching the empty file sets the size that stat reports, which is what makeRoom adds up.
  truncateSync(file, 2 * GB);
  const usedAt = Date.now() / 1000 - hoursUnused * HOUR;
  // This comes last because writing renews the times. The parent needs the old time too: a folder
  // within a cache counts as used at the latest time among itself and its contents.
  for (const path of [file, join(file, '..')]) utimesSync(path, usedAt, usedAt);
  return file;
};

const left = (): string[] =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.(mp4|jpg|json)$/.test(name))
    .sort();

test('only a disk that is nearly full gets room: from what can be made again, the longest unused first', async () => {
  for (const cache of ['cuts', 'posters']) addCache(join(folder, cache));
  place('projects/film.json', 900);
  place('cuts/now.mp4', 1);
  place('cuts/yesterday.mp4', 24);
  place('cuts/old.mp4', 800);
  holdCached(place('cuts/held.mp4', 900));
  place('posters/clip/poster.jpg', 700);
  const all = left();

  expect(await makeRoom(11 * GB)).toBe(0);
  expect(left()).toEqual(all);
  // From 7 GB, old.mp4 brings it to 9 and the posters/clip folder to 11, past the limit of 10, so
  // yesterday.mp4 stays.
  expect(await makeRoom(7 * GB)).toBe(4 * GB);
  const kept = ['cuts/held.mp4', 'cuts/now.mp4', 'cuts/yesterday.mp4', 'projects/film.json'];
  expect(left()).toEqual(kept);
  // Even with nothing free, now.mp4 is spared for its use within three hours and held.mp4 because
  // it is held.
  await makeRoom(0);
  expect(left()).toEqual(kept.filter((name) => !name.includes('yesterday')));
});
