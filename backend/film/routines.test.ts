/*
 * Checks small rules around finished films: free names, readable folder names, quoting for a join
 * list, and when a cached movie counts as usable. The tests share one application folder.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { testApplication } from '../../tests/support/application.ts';
import { timelineConcatPath } from './concat-list.ts';
import { availableDelivery, safeTrainingName } from './deliveries.ts';
import { usableCachedMovie } from './timeline-cache.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

test('a delivery never takes the name of an earlier one', () => {
  const next = () => availableDelivery(folder, 'Film', 'mp4');
  // Each file must exist before the next name is asked for, or all three would be `Film`.
  const names = [1, 2, 3].map(() => {
    const path = next();
    writeFileSync(path, '');
    return path;
  });
  expect(names).toEqual(
    ['Film', 'Film (2)', 'Film (3)'].map((name) => join(folder, `${name}.mp4`)),
  );
});

test.each([
  ['Dana: 1/2', 'Dana- 1-2'],
  ['Dana  &\tTom ', 'Dana & Tom'],
  ['   ', 'Local project'],
  [null, 'Local project'],
])('%j names the folder %s', (value, name) => {
  expect(safeTrainingName(value, 'Local project')).toBe(name);
});

test('a path survives in a list of files to join', () => {
  // Within single quotes a quote is closed, escaped and opened again; backslashes become slashes.
  expect(timelineConcatPath("C:\\Dana's\\a.mp4")).toBe("C:/Dana'\\''s/a.mp4");
});

test('a movie without picture is built again', () => {
  const movie = join(folder, 'movie.mp4');
  const found = [usableCachedMovie(movie)];
  // The border lies between these sizes: 1024 bytes are too few, as is no file.
  for (const size of [1024, 1025]) {
    writeFileSync(movie, Buffer.alloc(size));
    found.push(usableCachedMovie(movie));
  }
  expect(found).toEqual([false, false, true]);
});
