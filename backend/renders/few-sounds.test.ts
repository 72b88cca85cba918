/*
 * Plays forty short pieces of one file in a single run, then once more through withFewSounds, and
 * compares the samples. Both ways end in the same play helper, so a difference comes from the
 * joining. One temporary folder holds the source and the work files.
 */
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { testApplication } from '../../tests/support/application.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { type SoundPiece, soundTrack } from '../tools/sound-track.ts';
import { withFewSounds } from './few-sounds.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

test('forty pieces sound as ever when they are joined in groups', async () => {
  // Its level tells the time.
  const ramp = ['-f', 'lavfi', '-i', 'aevalsrc=t/11:s=48000:duration=10', '-c:a', 'pcm_s16le'];
  const file = await makeMedia(folder, 'ramp.wav', ...ramp);
  // Every third begins after a pause.
  const pieces = Array.from({ length: 40 }, (_, index): SoundPiece => {
    // The first piece starts at 0.02, not at 0, so its group must be moved back by its own start
    // and laid at 0.02 again.
    const start = 0.1234 * index + (index % 3 === 0 ? 0.02 : 0);
    return { file, start, end: 0.1234 * (index + 1), srcIn: (index * 7) % 9, fade: 0.01 };
  });
  const play = async (track: SoundPiece[]) => {
    const { inputs, graph } = soundTrack(track, 5);
    const output = ['-filter_complex', graph, '-map', '[a]', '-ac', '1', '-f', 's16le', '-'];
    const { output: sound } = await runFFmpeg({ inputs, output });
    return new Int16Array(sound.buffer, sound.byteOffset, sound.length >> 1);
  };
  const whole = await play(pieces);
  const work = { target: join(folder, 'film.mp4'), signal: new AbortController().signal };
  const joined = await withFewSounds([pieces], work, async ([track = []]) => {
    // Forty pieces in groups of at most 16 make three: 16, 16 and 8.
    expect(track.length).toBeLessThan(5);
    return play(track);
  });
  expect(joined).toHaveLength(whole.length);
  // On this ramp 400 steps are about 0.13 seconds of source.
  const different = whole.filter((sample, at) => Math.abs(sample - (joined[at] ?? 0)) > 400);
  // A sample more or less at the edge of a piece is heard by nobody.
  expect(different.length).toBeLessThan(3);
});
