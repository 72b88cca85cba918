/*
 * Runs real conversions on small generated sources and reads the samples out of the WAV files that
 * result. The cases cover channels and level, sound that starts late, a gain that keeps changing,
 * and a source that cannot be decoded. All of them share one application folder, which is removed
 * at the end, so each uses file names of its own.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { testApplication } from '../../../tests/support/application.ts';
import { makeMedia } from '../../../tests/support/media.ts';
import { convertAudioForEditor } from './editor-audio.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

test('a recorder’s single channel is heard from both sides, as loud as it was', async () => {
  // Quiet for two seconds, then at half of the full level.
  const steps = 'aevalsrc=0.5*gte(t\\,2):s=96000:d=5';
  const source = await makeMedia(folder, 'a.wav', '-f', 'lavfi', '-i', steps, '-c:a', 'pcm_f32le');
  const target = join(folder, 'b.wav');
  await convertAudioForEditor(source, target, { start: 1, length: 3 });
  const bytes = readFileSync(target);
  // The samples begin 8 bytes after the chunk's name starts: four letters and a four-byte size.
  const sound = bytes.subarray(bytes.indexOf('data') + 8);
  // Three seconds of 48,000 samples, on two sides, at two bytes each: 576,000 bytes.
  expect(sound.length).toBe(3 * 48_000 * 2 * 2);
  const sidesAt = (seconds: number) =>
    [0, 2].map((side) => sound.readInt16LE(Math.round(seconds * 48_000) * 4 + side) / 32_768);
  // The piece starts one second into the source, so the step at 2 s is heard at 1 s.
  expect(sidesAt(0.9)).toEqual([0, 0]);
  expect(sidesAt(1.1)).toEqual([expect.closeTo(0.5, 3), expect.closeTo(0.5, 3)]);
});

test('sound that begins later than its film is as late for an editor', async () => {
  // Trimming the sound's first second keeps its timestamps, so it begins at 1 s while the picture
  // begins at 0. Cut from 0.5 s, the piece must stay silent for half a second.
  const film = ['-f', 'lavfi', '-i', 'color=s=64x36:d=2', '-af', 'atrim=start=1'];
  const tone = ['-f', 'lavfi', '-i', 'aevalsrc=0.5:s=48000:d=2', '-c:a', 'pcm_s16le'];
  const source = await makeMedia(folder, 'late.mov', ...tone, ...film);
  const target = join(folder, 'late.wav');
  await convertAudioForEditor(source, target, { start: 0.5, length: 1.5 });
  const bytes = readFileSync(target);
  const sound = bytes.subarray(bytes.indexOf('data') + 8);
  // One second takes 192,000 bytes: 48,000 samples of four bytes.
  const levelAt = (seconds: number) => sound.readInt16LE(seconds * 192_000) / 32_768;
  expect([0.25, 0.75].map(levelAt)).toEqual([0, expect.closeTo(0.5, 3)]);
});

test('a level that changes as often as that of an hour’s ceremony is followed', async () => {
  const steady = ['-f', 'lavfi', '-i', 'aevalsrc=0.1:s=48000:d=5', '-c:a', 'pcm_s16le'];
  const source = await makeMedia(folder, 'steady.wav', ...steady);
  const target = join(folder, 'raised.wav');
  // Runs between 1 and 4, so the tone of 0.1 reaches 0.4 at most and is not clipped.
  const gainAt = (time: number) => 1 + 3 * Math.sin(time) ** 2;
  // A point every 5 milliseconds, 1001 in all over the five seconds.
  const raise = Array.from({ length: 1001 }, (_, point) => point / 200).map((time) => ({
    ...{ time, gain: gainAt(time) },
  }));
  await convertAudioForEditor(source, target, { raise });
  const bytes = readFileSync(target);
  const sound = bytes.subarray(bytes.indexOf('data') + 8);
  for (const time of [0.1, 1.2, 2.5, 3.3, 4.9])
    expect(sound.readInt16LE(Math.round(time * 48_000) * 4) / 32_768).toBeCloseTo(
      0.1 * gainAt(time),
      2,
    );
});

test('a source that cannot be read is copied only where it would play from its beginning', async () => {
  const source = join(folder, 'c.wav');
  writeFileSync(source, 'no sound');
  const [target, failure] = [join(folder, 'd.wav'), 'Audio export failed. Reconnect the source'];
  await convertAudioForEditor(source, target, { length: 1 });
  expect(readFileSync(target, 'utf8')).toBe('no sound');
  // A copy would start a second too early in the first case; in the second, strict forbids one
  // although the piece plays from the beginning.
  for (const options of [{ start: 1, length: 1 }, { strict: true }])
    await expect(convertAudioForEditor(source, target, options)).rejects.toThrow(failure);
});
