/*
 * Runs the export channels from request to finished film: numbered clips and tones go in, and the
 * MP4 that comes out is read back as frame numbers and as loudness. The tests share one
 * application, one folder and one caller, so files and pushed messages of earlier tests are still
 * there in later ones. After the timing test come the ways in which an export ends without a film:
 * a target that is also a source, a clip swapped while it waits, a lost file, a cancel and a
 * closed page.
 */
import { readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import type { SelectedClipRow } from '../../common/films/selected-clips.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { makeNumberedClip, readNumbers } from '../../tests/support/clips.ts';
import { makeMedia, tone } from '../../tests/support/media.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { studioExportChannels } from './studio-export.ts';

const app = testApplication();
const folder = app.folders.application;
afterAll(app.remove);

const caller = testCaller();
const call = callerOf(app, studioExportChannels, caller);
/**
 * A duration counts seconds of the film and duration_source those taken from the file: 0.53 at
 * speed 0.5 uses 0.265 seconds of the source, at speed 2 it uses 1.06.
 */
const row = (file: string, start: number, duration: number, speed = 1): SelectedClipRow => ({
  ...{ file, start_in_file: start, duration, duration_source: duration * speed, speed },
});

/** The numbers lie in the picture's upper half, which fills the film. */
const numbersOf = (film: string) => readNumbers(film, 'crop=iw:ih/2:0:0');

/**
 * The root mean square of one stretch, mixed to mono 16-bit samples: 0 is silence, and a
 * full-scale signal comes near 32,768.
 */
const loudness = async (film: string, from: number, to: number): Promise<number> => {
  const { output } = await runFFmpeg({
    inputs: [{ file: film }],
    output: [
      ...['-map', '0:a', '-af', `atrim=${from}:${to}`, '-ac', '1', '-ar', '8000'],
      ...['-f', 's16le', '-'],
    ],
  });
  // The view must begin at the buffer's own offset, because a Node buffer may lie inside a larger
  // block of memory. Two bytes make one sample, hence half the length.
  const samples = new Int16Array(output.buffer, output.byteOffset, output.length >> 1);
  return Math.sqrt(samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length);
};

test('cuts of every frame rate last as long as in the film, and the songs play in their places', async () => {
  const make = (name: string, fps: number) =>
    makeNumberedClip(folder, name, { fps, frames: Math.round(3 * fps) });
  const [film, ntsc, fast] = await Promise.all([
    make('film.mp4', 23.976),
    make('ntsc.mp4', 29.97),
    make('fast.mp4', 59.94),
  ]);
  const song = await makeMedia(folder, 'song.wav', ...tone(2));
  // The third cut plays at half speed and the fourth at double. The last asks for 0.4 seconds
  // where its source of about 3 seconds has only 0.1 left.
  const clips = [
    row(film, 1, 0.53),
    row(ntsc, 1, 0.53),
    row(fast, 1, 0.53, 0.5),
    row(fast, 2, 0.53, 2),
    row(ntsc, 2.9, 0.4),
  ];
  const outPath = join(folder, 'Highlights.mp4');
  const songs = [
    { path: song, inSec: 0, durSec: 0.5, tlStartSec: 0 },
    { path: song, inSec: 1, durSec: 0.5, tlStartSec: 1 },
  ];
  const request = { clips, songs, quality: '720p' as const, outPath };
  expect(await call('studio-export-video', request)).toEqual({ ok: true, path: outPath });

  const numbers = await numbersOf(outPath);
  // 0.53 seconds are 13.25 frames: together they keep to the film's 2.52 seconds.
  expect(numbers).toHaveLength(63);
  /** Half a frame of the film may be two of a fast clip. */
  const near = (frame: number, number: number) =>
    expect(Math.abs((numbers[frame] ?? 0) - number), `frame ${frame}`).toBeLessThanOrEqual(2);
  // Expected numbers are source seconds times source rate: 1 second at 23.976 is picture 24, and
  // film frame 12 lies 0.48 seconds further on, near 35.5.
  near(0, 24);
  near(12, 24 + 12 * (23.976 / 25));
  near(13, 30);
  // The third cut begins after 1.06 seconds, at 26.5 frames, so 27 is its first whole frame.
  // Twelve frames later, half speed has used 0.24 seconds of source, about 14 pictures.
  near(27, 60);
  near(39, 60 + (12 * 59.94) / 50);
  near(40, 120);
  // Behind a source's end its last picture stands.
  expect(new Set(numbers.slice(-5)).size).toBe(1);

  // Each stretch keeps clear of the songs' edges at 0, 0.5, 1 and 1.5 seconds, so that a small
  // shift or the encoder's blur cannot tip the result.
  const heard = await Promise.all([
    loudness(outPath, 0.05, 0.45),
    loudness(outPath, 0.55, 0.95),
    loudness(outPath, 1.05, 1.3),
    loudness(outPath, 1.6, 2.5),
  ]);
  expect(heard.map((level) => level > 200)).toEqual([true, false, true, false]);
  const told = caller.pushed.map(([, payload]) => (payload as { pct: number }).pct);
  // Progress has to rise without repeating a value. The comparison by number matters, since a
  // plain sort would put 10 before 9.
  expect(told).toEqual([...new Set(told)].sort((one, other) => one - other));
  expect(told.at(-1)).toBeLessThan(100);
});

test('a film never takes the place of what it is made of', async () => {
  const clip = await makeNumberedClip(folder, 'C0001.MP4', { frames: 5 });
  const before = readFileSync(clip);
  // The target is the clip itself. The refusal must come before anything is written, which the
  // comparison of the file's bytes proves.
  const made = await call('studio-export-video', { clips: [row(clip, 0, 0.2)], outPath: clip });
  expect(made).toMatchObject({ ok: false, error: expect.stringContaining('part of this film') });
  expect(readFileSync(clip)).toEqual(before);
});

test('another clip that comes to the place of one while it waits for its turn is in no film', async () => {
  const make = (name: string, frames: number) => makeNumberedClip(folder, name, { frames });
  const [first, own, next] = await Promise.all([
    make('first.mp4', 75),
    make('own.mp4', 25),
    make('next.mp4', 30),
  ]);
  // Thirty cuts of three seconds come first, so the clip at the end is still waiting when its file
  // is replaced.
  const clips = [...Array.from({ length: 30 }, () => row(first, 0, 3)), row(own, 0, 1)];
  const outPath = join(folder, 'Swapped.mp4');
  const told = caller.pushed.length;
  const made = call('studio-export-video', { clips, outPath, quality: '720p' });
  // A new progress message shows that rendering has begun; a swap before that would only test the
  // start of an export.
  await vi.waitUntil(() => caller.pushed.length > told, { timeout: 30_000 });
  // The path still exists afterwards but leads to a different clip, so a mere check for existence
  // would not notice.
  renameSync(next, own);
  expect(await made).toMatchObject({ ok: false, error: expect.stringContaining('unavailable') });
  expect(readdirSync(folder)).not.toContain('Swapped.mp4');
});

test('what fails or is cancelled leaves the file that was there, and nothing else', async () => {
  const clip = await makeNumberedClip(folder, 'long.mp4', { frames: 500 });
  const outPath = join(folder, 'Earlier.mp4');
  writeFileSync(outPath, 'earlier');
  const names = () => readdirSync(folder).filter((name) => name.includes('.part'));

  const lost = [row(join(folder, 'gone.mp4'), 0, 1)];
  const failed = await call('studio-export-video', { clips: lost, outPath });
  expect(failed).toMatchObject({ ok: false, error: expect.stringContaining('unavailable') });

  const clips = Array.from({ length: 20 }, () => row(clip, 0, 19));
  const made = call('studio-export-video', { clips, outPath, quality: '4k' });
  // The first export is deliberately not awaited: this second request has to find it running and
  // be refused.
  expect(await call('studio-export-video', { clips, outPath })).toMatchObject({ ok: false });
  await call('studio-export-cancel');
  expect(await made).toEqual({ ok: false, cancelled: true });
  const closing = new Promise<() => void>((resolve) => {
    caller.page.onGone = resolve;
  });
  const left = call('studio-export-video', { clips, outPath, quality: '4k' });
  (await closing)();
  expect(await left).toEqual({ ok: false, cancelled: true });
  // The two cancelled exports and the failed one were all aimed at this file, so its old text
  // shows that none of them touched it.
  expect(readFileSync(outPath, 'utf8')).toBe('earlier');
  expect(names()).toEqual([]);
  expect(readdirSync(join(app.folders.userData, 'studio-export'))).toEqual([]);
  expect(await call('studio-export-video', { clips: [] })).toEqual({
    ok: false,
    error: 'empty timeline',
  });
});
