/*
 * Replaces the size lookup with one that stays open for a single clip until the test answers it,
 * which stands for a slow network drive. Noting the film must finish meanwhile, after a second at
 * most.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { testApplication } from '../../tests/support/application.ts';
import { isFilmThere, noteFilm } from './written-films.ts';

/**
 * Hoisted because the mock below is moved above the imports and needs it.
 */
const drive = vi.hoisted(() => ({ answer: (_bytes: number): void => {} }));
vi.mock('../files/size-of.ts', () => ({
  sizeOf: (path: string) =>
    path === '/network/C1.mp4'
      ? new Promise<number>((resolve) => {
          drive.answer = resolve;
        })
      : Promise.resolve(5),
}));

const { folders, remove } = testApplication();
afterAll(remove);

test('a film is done while the drive of its clip does not answer, and is known by the clip later', async () => {
  const path = join(folders.application, 'film.mp4');
  writeFileSync(path, 'film');
  await noteFilm(folders, path, { madeFor: 'anna', sources: ['/network/C1.mp4'] });
  const isOf = (source: string) =>
    isFilmThere(folders, { path, madeFor: ['anna'], sources: [source] });
  // No sizes are noted yet, so any source passes.
  expect(await isOf('/other.mp4')).toBe(true);
  // The noted 4 bytes now differ from the 5 of the other clip.
  drive.answer(4);
  await vi.waitFor(async () => expect(await isOf('/other.mp4')).toBe(false));
});
