/*
 * Runs the scan channels against generated media and real FFmpeg. Pure tones make the results
 * measurable: the place where a low tone gives way to a high one is compared with the manifest.
 * Further tests replace FFmpeg by a shell script, empty the PATH or damage stored files, to show
 * that a failure is reported as one and never as silence. The tests share one folder, so a source
 * path that was scanned before may be answered from kept reels.
 */
import { execFileSync } from 'node:child_process';
import { copyFileSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { SoundReel } from '../../common/bridge/scans.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, video } from '../../tests/support/media.ts';
import { withScriptedFFmpeg } from '../../tests/support/scripted-ffmpeg.ts';
import { soundScanChannels } from './sound-scan.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;
const root = join(app.folders.userData, 'audio-scan-v1');
const call = callerOf(app, soundScanChannels);

const source = (path: string) => ({ name: basename(path), path, tag: 'ceremony' });
const prepare = (...paths: string[]) => call('audio-scan-prepare', { files: paths.map(source) });

/** Cameras that each hear another tone, and a drone that hears nothing. */
let first: string;
let second: string;
let drone: string;
let short: string;
// The two cameras last 10 seconds each, which makes a joined sound of 20 seconds and reels of 4.
beforeAll(async () => {
  [first, second, drone, short] = await Promise.all([
    makeMedia(folder, "Dana's: first.wav", '-f', 'lavfi', '-i', 'sine=300:duration=10'),
    makeMedia(folder, 'second.wav', '-f', 'lavfi', '-i', 'sine=1200:duration=10'),
    makeMedia(folder, 'drone.mp4', ...video(1)),
    makeMedia(folder, 'short.wav', '-f', 'lavfi', '-i', 'sine=300:duration=0.8'),
  ]);
});

const lengthOf = (file: string): number => {
  const entries = ['-show_entries', 'format=duration', '-of', 'csv=p=0'];
  return Number(execFileSync('ffprobe', ['-v', 'error', ...entries, file]));
};

/** The second at which a sound goes from the low tone to the high one. */
const changeIn = (file: string): number => {
  const args = ['-v', 'error', '-i', file, '-f', 's16le', '-ar', '16000', '-ac', '1', '-'];
  // The copy into a new Uint8Array gives a buffer that starts at the first sample; a Node buffer
  // may be a slice of a larger one.
  const samples = new Int16Array(new Uint8Array(execFileSync('ffmpeg', args)).buffer);
  // Steps of 800 samples are 50 ms at 16 kHz. In that time 300 Hz rises through zero about 15
  // times and 1200 Hz about 60 times, so 35 tells them apart. The answer is exact to one step, and
  // -1 means that no high tone was found.
  for (let from = 0; from < samples.length; from += 800) {
    const part = samples.subarray(from, from + 800);
    const rises = part.filter((sample, at) => sample >= 0 && (part[at - 1] ?? 0) < 0);
    if (rises.length > 35) return from / 16_000;
  }
  return -1;
};

/**
 * Throws with the whole answer as its message, so that a failed scan shows its reason in the test
 * report.
 */
const reelsOf = (set: Awaited<ReturnType<typeof prepare>>): SoundReel[] => {
  if (!set.ok || !set.reels) throw new Error(JSON.stringify(set));
  return set.reels;
};

test('five equal reels tell where each source is heard; asking again starts no program', async () => {
  const reels = reelsOf(await prepare(first, drone, second));
  expect(reels.length).toBe(5);
  for (const { reelPath, size } of reels) expect(size).toBe(readFileSync(reelPath).length);
  expect(lengthOf(reels[4]?.reelPath ?? '')).toBeCloseTo(4, 0);
  // The third reel covers seconds 8 to 12: the last 2 seconds of the first camera, then the first
  // 2 of the second.
  const [before, after] = reels[2]?.manifest ?? [];
  expect(before).toMatchObject({ path: first, tag: 'ceremony', reelStart: 0 });
  expect(before?.sourceStart).toBeCloseTo(8, 0);
  expect(after).toMatchObject({ path: second, sourceStart: 0 });
  expect(changeIn(reels[2]?.reelPath ?? '')).toBeCloseTo(after?.reelStart ?? 0, 0);
  expect(reels.flatMap(({ manifest }) => manifest).map(({ path }) => path)).not.toContain(drone);

  // With an empty PATH neither FFmpeg nor ffprobe can be found, so an equal answer must come from
  // the stored list. The changed order shows that the signature does not depend on it.
  vi.stubEnv('PATH', '');
  const again = await prepare(second, first, drone);
  vi.unstubAllEnvs();
  expect(reelsOf(again)).toEqual(reels);
});

test('speech is told by the seconds of its film, whose sound may begin later', async () => {
  // The trim drops the first second but leaves the rest at its own times, so sound runs from
  // second 1 to 3. Without silence put in front, the length would be about 2 instead of 3.
  const tracks = ['-f', 'lavfi', '-i', 'sine=300:duration=3', ...video(3)];
  const film = await makeMedia(folder, 'late.mp4', ...tracks, '-af', 'atrim=start=1');
  const sources = reelsOf(await prepare(film)).flatMap(({ manifest }) => manifest);
  expect(sources[0]?.sourceDuration).toBeCloseTo(3, 2);
});

test('no reel begins in the middle of a sentence', async () => {
  // The tone is silent from 0.5 to 1.2 seconds in every stretch of 4. Equal borders at 4, 8, 12
  // and 16 would fall into the tone, so each has to move into a pause, the first for example to
  // between 4.5 and 5.2.
  const pauses = "volume=0:enable='between(mod(t,4),0.5,1.2)'";
  const speech = ['-f', 'lavfi', '-i', `sine=300:duration=20,${pauses}`];
  const reels = reelsOf(await prepare(await makeMedia(folder, 'speech.wav', ...speech)));
  expect(reels.length).toBe(5);
  for (const { manifest } of reels.slice(1)) {
    const start = (manifest[0]?.sourceStart ?? 0) % 4;
    expect(start).toBeGreaterThan(0.5);
    expect(start).toBeLessThan(1.2);
  }
});

test('only sources that were heard through count as silent', async () => {
  expect(await prepare(drone)).toMatchObject({ ok: true, noAudio: true, manifest: [] });
  expect(await prepare(join(folder, 'gone.wav'))).toEqual({ ok: false, error: 'no files' });
});

/** Finds the source and the file to write among FFmpeg's arguments. */
const FILES = 'for each; do [ "$last" = -i ] && source=$each; last=$each; done;';

// The loop leaves the argument after -i in $source and the final argument, the file to write, in
// $last. The cases then write half a file, move the source away before or after the real encode,
// or report a full disk on stderr.
test.each([
  ['a killed encode', 'echo half > "$last"; kill -9 $$', 'interrupted'],
  [
    'a drive that goes away',
    'mv "$source" "$source.away"; exec "$FFMPEG" "$@"',
    'Connect the drive',
  ],
  [
    'a drive that goes away unnoticed',
    '"$FFMPEG" "$@"; mv "$source" "$source.away"',
    'Connect the drive with the original files.',
  ],
  ['a full disk', 'echo half > "$last"; echo "x: No space left on device" >&2', 'disk space'],
])('%s is neither silence nor sound', async (name, script, error) => {
  // The path is part of the fingerprint, so a copy under its own name cannot be answered from
  // another test's files.
  const path = join(folder, `${name}.wav`);
  copyFileSync(short, path);
  const failed = await withScriptedFFmpeg(folder, FILES + script, () => prepare(path));
  expect(failed).toEqual({ ok: false, error: expect.stringContaining(error) });
  // Renaming keeps size and modification time, so the second request has the same signature as the
  // failed one. That it succeeds shows that nothing of the failure was kept.
  if (error.startsWith('Connect')) renameSync(`${path}.away`, path);
  const [reel] = reelsOf(await prepare(path));
  expect(reel?.manifest[0]?.duration).toBeCloseTo(0.8, 0);
});

test('sound of which a power cut left zeros is heard again, and not taken for silence', async () => {
  const path = join(folder, 'vows.wav');
  copyFileSync(short, path);
  const reels = reelsOf(await prepare(path));
  const names = readdirSync(root, { recursive: true, encoding: 'utf8' });
  const sounds = names.filter((name) => name.endsWith('.mp3')).map((name) => join(root, name));
  // The zeros keep the length of each file, so a comparison of sizes alone would pass. Sounds left
  // by earlier tests in this root are overwritten too, and later tests must rebuild them.
  for (const sound of sounds) writeFileSync(sound, Buffer.alloc(readFileSync(sound).length));
  expect(reelsOf(await prepare(path))).toEqual(reels);
  expect(lengthOf(reels[0]?.reelPath ?? '')).toBeCloseTo(0.8, 0);
});

// This file itself was not scanned before, only copies of it; otherwise kept reels could answer
// without any program.
test('without its program a scan fails instead of finding no sound', async () => {
  vi.stubEnv('PATH', '');
  const failed = await prepare(short);
  vi.unstubAllEnvs();
  expect(failed).toEqual({ ok: false, error: expect.stringContaining('ENOENT') });
});

test('a finished map is stored with exact places of its sources, a checkpoint without', async () => {
  const set = await prepare(first, drone, second);
  const reels = reelsOf(set);
  const signature = set.ok ? set.signature : '';
  const write = (name: string, content: object) =>
    call('audio-scan-write-map', { signature: name, content: JSON.stringify(content) });
  // Checkpoints are written under a longer name than the signature inside them, so they do not
  // count as completed. They come before the whole map, whose layout takes the scan ids from them.
  for (const { index } of reels)
    await write(`${signature}-part-${index}`, { signature, scanId: `scan${index}`, files: [] });
  const { path } = await write(signature, { signature, files: [] });
  expect(path).toBe(set.ok && set.mapPath);
  const layout = JSON.parse(readFileSync(`${path}.documentary-layout.json`, 'utf8'));
  expect(layout.reels.map(({ scanId }: { scanId: string }) => scanId)).toEqual(
    reels.map(({ index }) => `scan${index}`),
  );
  const [before, after] = layout.reels[2].manifest;
  expect([before.path, after.path]).toEqual([first, second]);
  expect(changeIn(reels[2]?.reelPath ?? '')).toBeCloseTo(after.reelStart, 0);
  expect(readdirSync(root).filter((name) => name.includes('layout'))).toEqual([
    `${signature}.audio-map.json.documentary-layout.json`,
  ]);
});

// Dots, slash and space are removed, which leaves "abc". The size is counted in bytes: the single
// letter takes two in UTF-8.
test('a map never leaves its folder', async () => {
  const { path, size } = await call('audio-scan-write-map', {
    signature: '../a b.c',
    content: 'é',
  });
  expect([path, size]).toEqual([join(root, 'abc.audio-map.json'), 2]);
});
