/*
 * Films made on the spot in a temporary folder go through the real preview, and what comes out is
 * measured: its length in one case, the evenness of its greys in the other.
 */
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { filmInHalves, makeMedia, readGreys, video } from '../../tests/support/media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { probeMediaDurationSeconds } from '../media/probe-duration.ts';
import { documentaryPreview } from './documentary-preview.ts';

const folder = await mkdtemp(join(tmpdir(), 'tovix-preview-'));
afterAll(() => removeFolder(folder));

test('a speech of more pieces than can be opened at once is shown whole', async () => {
  const tone = ['-f', 'lavfi', '-i', 'sine=440'];
  const file = await makeMedia(folder, 'speech.mp4', ...tone, ...video(6), '-t', '6');
  // Fifty ranges of 0.08 seconds make 4 seconds. One run takes forty of them, so this speech goes
  // through two runs, of 40 and of 10, and then through the joining.
  const ranges = Array.from({ length: 50 }, (_, place) => ({
    start: place / 10,
    end: place / 10 + 0.08,
  }));
  const preview = await documentaryPreview({ file, ranges }, folder);
  expect(await probeMediaDurationSeconds(preview)).toBeCloseTo(4, 1);
});

test('whoever speaks before a camcorder has no teeth where they move', async () => {
  const file = await filmInHalves(folder);
  const preview = await documentaryPreview({ file, ranges: [{ start: 0.2, end: 0.6 }] }, folder);
  const lines = await readGreys(preview);
  expect(Math.max(...lines) - Math.min(...lines)).toBeLessThan(8);
});
