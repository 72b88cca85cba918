/*
 * Checks that a refused save or update leaves memory as it was, while a shown change stays.
 */
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { openCollection } from './records.ts';

test('a change that the disk refuses has not happened, unless it only tells how work goes', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const folder = await mkdtemp(join(tmpdir(), 'tovix-store-'));
  const films = await openCollection<{ name: string; progress: number }>(folder);
  await films.save('a', { name: 'Ada', progress: 0 });
  // Without the folder every later write fails, though the collection still holds its records in
  // memory.
  removeFolder(folder);

  await expect(films.save('b', { name: 'Bea', progress: 0 })).rejects.toThrow('ENOENT');
  await expect(films.update('a', { name: 'Eve' })).rejects.toThrow('ENOENT');
  films.show('a', { progress: 50 });
  // Waits for the write that `show` began; its failure goes to the silenced console.
  await films.settled();
  expect(films.all()).toEqual([{ name: 'Ada', progress: 50 }]);
});
