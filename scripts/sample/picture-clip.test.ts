/*
 * Makes one short phone clip from a still picture and drawn lights, then probes the finished file
 * for size, rate, length, rotation and time. It thus tests what FFmpeg wrote, not the arguments it
 * was given.
 */
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { PICTURE, probeMedia } from '../../backend/tools/probe-media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { drawLights, type Lights } from './lights.ts';
import { makePictureClip } from './picture-clip.ts';

test('a clip is what its camera makes: so long, so fast, upright and at its time', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tovix-picture-'));
  try {
    const lights: Lights = { count: 5, radius: 9, strength: 0.5, colours: [[255, 255, 255]] };
    const path = await makePictureClip(folder, 'phone.mp4', {
      picture: join(import.meta.dirname, 'pictures/party-01.jpg'),
      lights: await drawLights(join(folder, 'lights.pam'), lights),
      camera: { fps: 30, width: 90, height: 160, upright: true, hasSound: true, tremble: 0.003 },
      ...{ move: 'rise', seconds: 2, sound: '0.1*sin(880*t)', grade: { light: 1, colour: 1 } },
      filmedAt: new Date('2026-06-20T21:30:00Z'),
    });
    const wanted =
      'stream=width,height,avg_frame_rate:format=duration:format_tags:stream_side_data';
    const { streams, format } = await probeMedia(path, [...PICTURE, '-show_entries', wanted]);
    // The camera's 90 by 160 is stored lying, as 160 by 90; the rotation in the side data is what
    // lets a player show it upright.
    expect(streams[0]).toMatchObject({ width: 160, height: 90, avg_frame_rate: '30/1' });
    expect(streams[0]?.side_data_list?.[0]?.rotation).toBe(-90);
    // One digit allows just under 0.05 seconds either way, since the sound's packets need not end
    // at exactly 2.
    expect(Number(format.duration)).toBeCloseTo(2, 1);
    expect(format.tags?.creation_time).toContain('2026-06-20T21:30:00');
  } finally {
    removeFolder(folder);
  }
});
