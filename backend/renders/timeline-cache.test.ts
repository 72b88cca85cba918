/*
 * Checks from which size on a cached movie counts as usable.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { testApplication } from '../../tests/support/application.ts';
import { usableCachedMovie } from './timeline-cache.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

test('a movie without picture is built again', () => {
  const movie = join(folder, 'movie.mp4');
  const found = [usableCachedMovie(movie)];
  // The limit itself is still too small: 1024 bytes fail and 1025 pass, and the missing file
  // before them counts as 0.
  for (const size of [1024, 1025]) {
    writeFileSync(movie, Buffer.alloc(size));
    found.push(usableCachedMovie(movie));
  }
  expect(found).toEqual([false, false, true]);
});
