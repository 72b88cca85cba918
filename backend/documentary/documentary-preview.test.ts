import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { makeMedia, video } from '../../tests/support/media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { probeMediaDurationSeconds } from '../media/probe-duration.ts';
import { documentaryPreview } from './documentary-preview.ts';

test('a speech of more pieces than can be opened at once is shown whole', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tovix-preview-'));
  try {
    const tone = ['-f', 'lavfi', '-i', 'sine=440'];
    const file = await makeMedia(folder, 'speech.mp4', ...tone, ...video(6), '-t', '6');
    const ranges = Array.from({ length: 50 }, (_, place) => ({
      start: place / 10,
      end: place / 10 + 0.08,
    }));
    const preview = await documentaryPreview({ file, ranges }, folder);
    expect(await probeMediaDurationSeconds(preview)).toBeCloseTo(4, 1);
  } finally {
    removeFolder(folder);
  }
});
