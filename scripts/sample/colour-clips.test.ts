import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { makeMedia } from '../../tests/support/media.ts';
import { makeColourClips, readColourShots } from './colour-clips.ts';

test('every clip is found again in a film, to the frame', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tovix-colours-'));
  try {
    const clips = await makeColourClips(folder, 12, { seconds: 0.4 });
    const film = await makeMedia(
      folder,
      'film.mp4',
      ...clips.flatMap((clip) => ['-i', clip]),
      ...['-filter_complex', `concat=n=${clips.length},scale=640:360`, '-crf', '23'],
    );
    expect(await readColourShots(film)).toEqual(
      clips.map((_, clip) => ({ clip, from: clip * 10, to: clip * 10 + 10 })),
    );
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}, 60_000);
