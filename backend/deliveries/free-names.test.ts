/*
 * Asks for a free name three times and puts an empty file there after each answer, so every later
 * call finds the earlier names taken.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { testApplication } from '../../tests/support/application.ts';
import { availableDelivery } from './free-names.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

test('a delivery never takes the name of an earlier one', () => {
  const next = () => availableDelivery(folder, 'Film', 'mp4');
  const names = [1, 2, 3].map(() => {
    const path = next();
    // Without this file the next call would answer Film.mp4 again.
    writeFileSync(path, '');
    return path;
  });
  expect(names).toEqual(
    ['Film', 'Film (2)', 'Film (3)'].map((name) => join(folder, `${name}.mp4`)),
  );
});
