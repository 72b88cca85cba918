import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { analyseSong } from './songs.ts';

const RATE = 22_050;
const SECONDS = 20;

/** A wave file of this many seconds. */
const wave = (seconds: number, sampleAt: (time: number) => number): Buffer => {
  const samples = Math.round(seconds * RATE);
  const file = Buffer.alloc(44 + samples * 2);
  file.write('RIFF', 0);
  file.writeUInt32LE(36 + samples * 2, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(RATE, 24);
  file.writeUInt32LE(RATE * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(samples * 2, 40);
  for (let n = 0; n < samples; n++) {
    const value = Math.max(-1, Math.min(1, sampleAt(n / RATE)));
    file.writeInt16LE(Math.round(value * 32_000), 44 + n * 2);
  }
  return file;
};

const analyse = async (file: Buffer) => {
  const folder = await mkdtemp(join(tmpdir(), 'tovix-song-'));
  try {
    await writeFile(join(folder, 'song'), file);
    return await analyseSong(join(folder, 'song'));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
};

/** Clicks from 0.2 s on, louder from the middle, with a bass note on the first of every four. */
const clicks = (bpm: number) => (time: number) => {
  const beat = ((time - 0.2) * bpm) / 60;
  if (beat < 0) return 0;
  const since = ((beat % 1) * 60) / bpm;
  const bass = beat % 4 < 1 ? 0.4 * Math.sin(2 * Math.PI * 70 * time) * Math.exp(-8 * since) : 0;
  const click = 0.3 * Math.sin(2 * Math.PI * 1800 * time) * Math.exp(-60 * since);
  return (time < SECONDS / 2 ? 0.3 : 1) * (bass + click);
};

test.each([74, 97, 120, 133.3, 168])('a song of %f beats a minute is heard as one', async (bpm) => {
  const song = await analyse(wave(SECONDS, clicks(bpm)));
  expect(Math.abs(song.bpm / bpm - 1)).toBeLessThan(0.005);
  const beats = Math.floor(((SECONDS - 0.2) * bpm) / 60) + 1;
  expect(Math.abs(song.beats.length - beats)).toBeLessThanOrEqual(1);
  for (const time of song.downbeats) {
    const bars = ((time - 0.2) * bpm) / 240;
    expect(Math.abs(bars - Math.round(bars)) * (240 / bpm)).toBeLessThan(0.04);
  }
});

test('silence has no beat', async () => {
  await expect(analyse(wave(5, () => 0))).rejects.toThrow('No beat');
});
