/*
 * Makes clips of known colours, has FFmpeg join or cut them into films, and checks that the
 * readers name the clip behind each frame. The second half does the same for the clip's own
 * seconds, in picture and sound. The files share one temporary folder, removed even when a check
 * fails.
 */
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { makeMedia } from '../../tests/support/media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { makeColourClips, readColourShots } from './colour-clips.ts';
import { readHeard, readTimes } from './told-times.ts';

test('every clip is found again in a film, to the frame', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tovix-colours-'));
  try {
    const lying = await makeColourClips(folder, 10, { seconds: 0.4 });
    // Colours and file names go on from 10, so these become clips 10 and 11 and overwrite none.
    const upright = await makeColourClips(folder, 2, { seconds: 0.4, isUpright: true, after: 10 });
    const clips = [...lying, ...upright];
    const names = clips.map((_, clip) => `[v${clip}]`);
    const fit = 'scale=640:360:force_original_aspect_ratio=decrease,pad=640:360:-1:-1,setsar=1';
    const fitted = names.map((name, clip) => `[${clip}]${fit}${name}`).join(';');
    const film = await makeMedia(
      folder,
      'film.mp4',
      ...clips.flatMap((clip) => ['-i', clip]),
      ...['-filter_complex', `${fitted};${names.join('')}concat=n=${clips.length}`, '-crf', '23'],
    );
    // 0.4 seconds at the usual 25 frames make 10 frames a clip: clip 3 runs from 30 to 40, the end
    // not counted.
    expect(await readColourShots(film)).toEqual(
      clips.map((_, clip) => ({ clip, from: clip * 10, to: clip * 10 + 10 })),
    );

    const options = { seconds: 3, hasSound: true, tellsTime: true, isUpright: true, after: 12 };
    const [told = ''] = await makeColourClips(folder, 1, options);
    const later = await makeMedia(folder, 'later.mp4', '-ss', '1', '-i', told, '-vf', fit);
    expect(await readColourShots(later)).toEqual([{ clip: 12, from: 0, to: 50 }]);
    const times = await readTimes(later);
    // One second is cut off, so frame 0 tells 1. Frame 24 stands at 1.96 and reads as the eighth
    // below, 1.875.
    expect([times[0], times[24], times[25], times[49]]).toEqual([1, 1.875, 2, 2.875]);
    const heard = await readHeard(later);
    expect([heard[1], heard[5]]).toEqual([1, 2].map((second) => ({ clip: 12, second })));
  } finally {
    removeFolder(folder);
  }
});
