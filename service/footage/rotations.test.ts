/*
 * Turns a painted face into one-second clips, stored upright or lying, and checks when
 * `rotationOf` keeps a tag of 90 degrees and when it answers 0.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { testApplication } from '../../tests/support/application.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { FACE, HEIGHT, paint, WIDTH } from '../../tests/support/painted-face.ts';
import { rotationOf } from './rotations.ts';

const app = testApplication();
afterAll(app.remove);

// Without shades both counts are 0, and the tag gives way only when the stored picture shows more
// faces than the turned one.
test.each([
  ['true where the picture is stored lying', FACE, 'transpose=2', 90],
  ['false where people stand in it already', FACE, 'null', 0],
  ['believed where nobody is seen', [], 'null', 90],
])('a note to turn a clip is %s', async (_, shades, stored, rotation) => {
  const folder = app.folders.application;
  const picture = join(folder, 'face.pgm');
  await writeFile(picture, `P5 ${WIDTH} ${HEIGHT} 255\n`);
  // Appended, because the raw pixels must follow the PGM header directly.
  await writeFile(picture, paint(shades, 34), { flag: 'a' });
  const path = await makeMedia(
    folder,
    'face.mp4',
    ...['-loop', '1', '-i', picture, '-t', '1', '-vf', stored, '-pix_fmt', 'yuv420p'],
  );
  const { signal } = new AbortController();
  expect(await rotationOf({ path, from: 0, to: 1 }, 90, signal)).toBe(rotation);
});
