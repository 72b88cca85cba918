/*
 * Tests the drawing of sound from the bytes up: reading the tool's files, reducing samples, then
 * the channels on real encoded sounds. Several tests call `start` again to tell memory from disk,
 * because a new start can answer from the stored files or by decoding, but not from what an
 * earlier one remembered. The application and its folders are shared, so files stored by one test
 * are still there for the next.
 */
import { chmodSync, copyFileSync, readdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { parseAudioWaveformData, peaksOf, waveformOf } from './waveform-data.ts';
import { waveformChannels } from './waveforms.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;
const stored = join(app.folders.userData, 'audio-waveforms');

/** A back-end that has just started: nothing in memory yet. */
const start = () => callerOf(app, waveformChannels);

let song: string;
let silent: string;
beforeAll(async () => {
  // The song is one second of silence and then three of tone, four in total. The other file has a
  // picture and no sound.
  [song, silent] = await Promise.all([
    makeMedia(folder, 'song.mp3', ...tone(3), '-af', 'adelay=1000:all=1'),
    makeMedia(folder, 'silent.mp4', ...video(1)),
  ]);
});
beforeEach(() => {
  // Set before each test because one of them points this at a working tool. With a path that leads
  // nowhere the sound is decoded without it.
  vi.stubEnv('TOVIX_AUDIOWAVEFORM_PATH', join(folder, 'missing'));
});

/** A file as the audiowaveform tool writes it: each point's minimum, then its maximum. */
const datFile = (width: 1 | 2, values: number[], version = 1): Buffer => {
  // The header takes 20 bytes: version at 0, sample width at 4, number of points at 16. The parser
  // does not read the rest, which stays zero.
  const bytes = Buffer.alloc(20 + values.length * width);
  bytes.writeInt32LE(version, 0);
  bytes.writeUInt32LE(width === 1 ? 1 : 0, 4);
  bytes.writeUInt32LE(values.length / 2, 16);
  for (const [index, value] of values.entries()) bytes.writeIntLE(value, 20 + index * width, width);
  return bytes;
};

test('the tool writes minimum first, pages get the maximum first', () => {
  // Single bytes are divided by 128: the point -128, 64 becomes 0.5, -1, and -32 becomes -0.25.
  const small = parseAudioWaveformData(datFile(1, [-128, 64, -32, 0]));
  expect([...small.pairs]).toEqual([0.5, -1, 0, -0.25]);
  const large = parseAudioWaveformData(datFile(2, [-32_768, 16_384]));
  expect([...large.pairs]).toEqual([0.5, -1]);
});

/**
 * Three points of two bytes after the header make 26 bytes. Cut to 25 the last value is missing;
 * cut to 19 the header itself is incomplete, which has its own message.
 */
const three = datFile(1, [0, 0, 0, 0, 0, 0]);
test.each([
  ['a cut-off file', three.subarray(0, 25), 'Unsupported audiowaveform data'],
  ['another version', datFile(1, [0, 0], 2), 'Unsupported audiowaveform data'],
  ['no points', datFile(1, []), 'Unsupported audiowaveform data'],
  ['half a header', three.subarray(0, 19), 'Invalid audiowaveform data'],
])('%s is refused', (_name, bytes, message) => {
  expect(() => parseAudioWaveformData(bytes)).toThrow(message);
});

test('short sounds fill a waveform by repeating, and peaks with silence', async () => {
  const samples = Int16Array.from([-32_768, 16_384]);
  // Four points share two samples: the first two points cover sample 0, the last two sample 1.
  expect([...(await waveformOf(samples, 4)).pairs]).toEqual([-1, -1, -1, -1, 0.5, 0.5, 0.5, 0.5]);
  expect(peaksOf(samples, 4)).toEqual([1, 0.5, 0, 0]);
  // 1000 / 64 is rounded down to 15 samples a peak, so 64 peaks end after sample 959. The louder
  // sample 960 lies beyond them and must not show.
  const long = new Int16Array(1000).fill(100);
  long[959] = 16_384;
  long[960] = 32_767;
  expect(peaksOf(long, 64).at(-1)).toBe(0.5);
});

test('a song is drawn without the tool: silence first, then the tone', async () => {
  const call = start();
  const drawn = await call('audio-waveform', { filePath: song, points: 10 });
  if (!drawn) throw new Error('No waveform');
  // Ten points are raised to 4096, while the 5000 asked for in a later test stay 5000.
  expect(drawn.points).toBe(4096);
  // The data arrives as bytes that may begin inside a larger buffer, so the view needs their
  // offset.
  const pairs = new Float32Array(drawn.data.buffer, drawn.data.byteOffset, 2 * drawn.points);
  // Index of the value where the tone begins: a quarter of the points, times two values a point,
  // so 2048 of 8192.
  const second = Math.round((drawn.points / 4) * 2);
  // Stops 5% short of the tone, whose beginning is not kept sharp by lossy encoding.
  expect(Math.max(...pairs.subarray(0, second * 0.95))).toBeLessThan(0.01);
  expect(Math.max(...pairs.subarray(second))).toBeCloseTo(1 / 8, 1);
  expect(Math.min(...pairs.subarray(second))).toBeCloseTo(-1 / 8, 1);
  expect(await call('detect-song-leading-silence', song)).toBeCloseTo(1, 1);
});

test('peaks are decoded once, also for later starts, until the song changes', async () => {
  const edited = join(folder, 'edited.mp3');
  copyFileSync(song, edited);
  const ask = { filePath: edited, points: 10 };
  // Noted beforehand, so that the file stored for this song can be told from those of other tests.
  const others = readdirSync(stored);
  const call = start();
  const [peaks, same] = await Promise.all([call('audio-peaks', ask), call('audio-peaks', ask)]);
  expect(peaks).toHaveLength(64);
  // Compares identity, not content: two requests at the same time must share one result.
  expect(same).toBe(peaks);
  const file = readdirSync(stored).find((name) => !others.includes(name)) ?? '';
  // Flat values that decoding this song would not give. If they come back, they were read from the
  // disk.
  const marked = JSON.stringify(Array(64).fill(0.25));
  writeFileSync(join(stored, file), marked);
  expect(await start()('audio-peaks', ask)).toEqual(JSON.parse(marked));
  // One stored peak where 64 are expected is not accepted, and the song is decoded again.
  writeFileSync(join(stored, file), '[0.25]');
  expect(await start()('audio-peaks', ask)).toEqual(peaks);
  writeFileSync(join(stored, file), marked);
  // The marked peaks are valid again, but the song's new modification time means that they no
  // longer belong to it.
  utimesSync(edited, 1000, 1000);
  expect(await start()('audio-peaks', ask)).toEqual(peaks);
});

test('the tool draws where it is installed, once for all starts', async () => {
  const tool = join(folder, 'audiowaveform');
  writeFileSync(join(folder, 'made.dat'), datFile(1, [-128, 64]));
  // This tool copies the ready-made file to its fifth argument, so the test depends on the output
  // path standing there.
  writeFileSync(tool, '#!/bin/sh\ncp "$(dirname "$0")/made.dat" "$5"\n');
  chmodSync(tool, 0o755);
  // Drawn and perhaps kept without the tool; the next start must still give the tool's single
  // point for the same request.
  const missing = await start()('audio-waveform', { filePath: song, points: 5000 });
  expect(missing?.points).toBe(5000);
  vi.stubEnv('TOVIX_AUDIOWAVEFORM_PATH', tool);
  const expected = { points: 1, data: new Uint8Array(Float32Array.of(0.5, -1).buffer) };
  expect(await start()('audio-waveform', { filePath: song, points: 5000 })).toEqual(expected);
  // With the tool gone again, its drawing can come from the stored file alone.
  vi.stubEnv('TOVIX_AUDIOWAVEFORM_PATH', join(folder, 'missing'));
  expect(await start()('audio-waveform', { filePath: song, points: 5000 })).toEqual(expected);
});

test('the sound of a camcorder’s clip is drawn as well, which no page plays', async () => {
  const filePath = await makeMedia(folder, '00001.MTS', ...tone(1), '-c:a', 'ac3');
  expect(await start()('audio-peaks', { filePath, points: 64 })).toHaveLength(64);
});

test('what is no song gives nothing to draw', async () => {
  const call = start();
  const notes = join(folder, 'notes.txt');
  const fake = join(folder, 'fake.mp3');
  for (const file of [notes, fake]) writeFileSync(file, 'Dear diary');
  // In turn: a text by name, a text named as a song, a film without sound and a file that does not
  // exist. The silence is then 0 and not null.
  for (const filePath of [notes, fake, silent, join(folder, 'gone.mp3')]) {
    expect(await call('audio-peaks', { filePath, points: 64 })).toBeNull();
    expect(await call('audio-waveform', { filePath, points: 64 })).toBeNull();
    expect(await call('detect-song-leading-silence', filePath)).toBe(0);
  }
});
