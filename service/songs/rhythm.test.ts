/*
 * Writes songs with a known pulse to a temporary folder and checks that analyseSong finds that
 * pulse again. Bare clicks computed sample by sample test tempo and bars over a range of speeds,
 * while songs from makeSong add misleading notes and a change of section. Both compare the beats
 * found with the times at which they were placed. Silence covers the case without a result.
 */
import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { beatTimes, makeSong, type SongPlan, waveFile } from '../../scripts/sample/song.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { analyseSong } from './songs.ts';

/**
 * The rate at which listen has songs decoded, so the clicks need no resampling.
 */
const RATE = 22_050;
const SECONDS = 20;

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tovix-song-'));
});
afterAll(() => removeFolder(folder));

/**
 * Each call overwrites the same file, so two calls must not overlap.
 */
const analyse = async (seconds: number, sampleAt: (time: number) => number) => {
  const path = join(folder, 'clicks.wav');
  const samples = Float32Array.from({ length: seconds * RATE }, (_, n) => sampleAt(n / RATE));
  await writeFile(path, waveFile(samples, RATE));
  return analyseSong(path);
};

/** Clicks from 0.2 s on, louder from the middle, with a bass note on the first of every four. */
const clicks = (bpm: number) => (time: number) => {
  // Counts beats as a fraction from the first click: at 120 a minute, 0.45 s is beat 0.5, and 0.25
  // s have passed since the last click. Both sounds fade with that time.
  const beat = ((time - 0.2) * bpm) / 60;
  if (beat < 0) return 0;
  const since = ((beat % 1) * 60) / bpm;
  const bass = beat % 4 < 1 ? 0.4 * Math.sin(2 * Math.PI * 70 * time) * Math.exp(-8 * since) : 0;
  const click = 0.3 * Math.sin(2 * Math.PI * 1800 * time) * Math.exp(-60 * since);
  return (time < SECONDS / 2 ? 0.3 : 1) * (bass + click);
};

test.each([74, 97, 120, 133.3, 168])('a song of %f beats a minute is heard as one', async (bpm) => {
  const song = await analyse(SECONDS, clicks(bpm));
  expect(Math.abs(song.bpm / bpm - 1)).toBeLessThan(0.005);
  // At 120 a minute, floor(39.6) + 1 makes 40 beats; the one at 0.2 s is the added one. One more
  // or less is allowed because findRhythm extends the pulse to both ends of the song.
  const beats = Math.floor(((SECONDS - 0.2) * bpm) / 60) + 1;
  expect(Math.abs(song.beats.length - beats)).toBeLessThanOrEqual(1);
  for (const time of song.downbeats) {
    // The distance to the nearest whole bar, turned back into seconds, so the tolerance is 20 ms
    // at every tempo.
    const bars = ((time - 0.2) * bpm) / 240;
    expect(Math.abs(bars - Math.round(bars)) * (240 / bpm)).toBeLessThan(0.02);
  }
});

/**
 * The worst miss, in seconds, of any expected time from its nearest found one. It looks one way
 * only: surplus found times go unnoticed, which is why the counts are checked too. If nothing was
 * found the result is infinite and the check fails.
 */
const farthest = (times: number[], from: number[]): number =>
  Math.max(...times.map((time) => Math.min(...from.map((other) => Math.abs(time - other)))));

// Off-beat notes tempt to hear the slow ones twice as fast, and the fast ones at half their pace.
test.each<SongPlan>([
  { bpm: 62, seconds: 45 },
  { bpm: 97.5, seconds: 40, start: 0.37 },
  { bpm: 128, seconds: 40, key: 3 },
  { bpm: 174, seconds: 30 },
])('beats and bars of $bpm a minute are found where they are played', async (plan) => {
  const song = await analyseSong(await makeSong(folder, `${plan.bpm}.mp3`, plan));
  const beats = beatTimes(plan);
  expect(farthest(beats, song.beats)).toBeLessThan(0.02);
  expect(Math.abs(song.beats.length - beats.length)).toBeLessThanOrEqual(1);
  const bars = beats.filter((_, beat) => beat % 4 === 0);
  expect(farthest(bars, song.downbeats)).toBeLessThan(0.02);
  expect(song.downbeats.length).toBeLessThanOrEqual(bars.length + 1);
  // The calm opening ends where more instruments come in, a fifth into the song.
  expect(song.segments[0]?.label).toBe('calm');
  expect(song.segments.length).toBeGreaterThan(1);
});

// With no onsets, no period scores above zero, so findRhythm returns undefined and analyseSong
// throws.
test('silence has no beat', async () => {
  await expect(analyse(5, () => 0)).rejects.toThrow('No beat');
});
