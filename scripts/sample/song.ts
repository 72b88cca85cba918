import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { makeMedia } from '../../tests/support/media.ts';

const RATE = 44_100;
const BEATS_IN_BAR = 4;
/** Of the last bar only its first chord sounds, and rings out. */
const RINGS_OUT = BEATS_IN_BAR;

export interface SongPlan {
  bpm: number;
  seconds: number;
  /** When the first bar begins; silence until then. */
  start?: number;
  /** Half tones above C. */
  key?: number;
}

/** When the beats of such a song fall; every fourth, from the first on, begins a bar. */
export const beatTimes = ({ bpm, seconds, start = 0 }: SongPlan): number[] => {
  const beats = Math.floor(((seconds - start) * bpm) / 60 + 0.001);
  return Array.from({ length: beats }, (_, beat) => start + (beat * 60) / bpm);
};

/** A wave file of one channel; samples from -1 to 1. */
export const waveFile = (samples: ArrayLike<number>, rate = RATE): Buffer => {
  const file = Buffer.alloc(44 + samples.length * 2);
  file.write('RIFF', 0);
  file.writeUInt32LE(36 + samples.length * 2, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(rate, 24);
  file.writeUInt32LE(rate * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(samples.length * 2, 40);
  for (let at = 0; at < samples.length; at++) {
    const value = Math.max(-1, Math.min(1, samples[at] ?? 0));
    file.writeInt16LE(Math.round(value * 32_000), 44 + at * 2);
  }
  return file;
};

const TURN = 2 * Math.PI;
const hertz = (halfTones: number) => 130.81 * 2 ** (halfTones / 12);

/** The sound of an instrument, so many seconds after its note began. */
type Voice = (since: number) => number;

const kick: Voice = (t) =>
  0.9 * Math.sin(TURN * (48 * t - 5 * Math.exp(-24 * t))) * Math.exp(-9 * t);
/** Hisses, and the same each time. */
const noise: Voice = (t) => 2 * ((Math.sin(517_001 * t) * 43_758 + 43_758) % 1) - 1;
const clap: Voice = (t) => 0.22 * noise(t) * Math.exp(-22 * t);
const hat: Voice = (t) => 0.07 * noise(t) * Math.exp(-70 * t);
const bass =
  (note: number): Voice =>
  (t) =>
    0.3 * (Math.sin(TURN * note * t) + 0.3 * Math.sin(2 * TURN * note * t)) * Math.exp(-4 * t);
const pluck =
  (note: number): Voice =>
  (t) =>
    0.12 * (Math.sin(TURN * note * t) + 0.4 * Math.sin(2 * TURN * note * t)) * Math.exp(-6 * t);
const pad =
  (note: number, length: number): Voice =>
  (t) =>
    0.07 *
    (Math.sin(TURN * note * t) + Math.sin(TURN * note * 1.004 * t)) *
    Math.min(1, t / 0.08, Math.max(0, (length - t) / 0.2));

/** Four bars that come round: the root of each, and its chord above the root. */
const CHORDS = [
  { root: 0, chord: [0, 4, 7] },
  { root: 7, chord: [0, 4, 7] },
  { root: 9, chord: [0, 3, 7] },
  { root: 5, chord: [0, 4, 7] },
];

/** How much plays: 0 chords alone, 1 with bass and drum, 2 everything. */
const fullnessAt = (share: number): number => {
  if (share < 0.2) return 0;
  return share < 0.5 ? 1 : 2;
};

/** Plays the song: a calm opening, a fuller part from a fifth on, all instruments from half-way. */
const play = (plan: SongPlan): Float32Array => {
  const { seconds, bpm, key = 0 } = plan;
  const samples = new Float32Array(Math.round(seconds * RATE));
  const add = (start: number, length: number, voice: Voice) => {
    const from = Math.round(start * RATE);
    const to = Math.min(samples.length, from + Math.round(length * RATE));
    for (let at = from; at < to; at++) (samples[at] as number) += voice((at - from) / RATE);
  };

  const beats = beatTimes(plan);
  const beatLength = 60 / bpm;
  const phrases = Math.ceil(beats.length / BEATS_IN_BAR / CHORDS.length);
  for (const [beat, time] of beats.entries()) {
    const bar = Math.floor(beat / BEATS_IN_BAR);
    const place = beat % BEATS_IN_BAR;
    const { root, chord } = CHORDS[bar % CHORDS.length] as (typeof CHORDS)[number];
    const ending = beat >= beats.length - RINGS_OUT;
    const notes = chord.map((tone) => hertz(key + root + tone));
    if (place === 0) {
      const length = ending ? seconds - time : beatLength * BEATS_IN_BAR;
      for (const note of notes) add(time, length, pad(note, length));
      add(time, 1.5, bass(hertz(key + root - 12)));
    }
    if (ending && place > 0) continue;
    const fullness = ending ? 2 : fullnessAt(Math.floor(bar / CHORDS.length) / phrases);
    add(time, 0.6, pluck(2 * (notes[place % 3] ?? 0)));
    if (fullness > 0) add(time, 0.4, kick);
    if (fullness > 1) {
      add(time + beatLength / 2, 0.5, pluck(4 * (notes[(place + 1) % 3] ?? 0)));
      add(time + beatLength / 2, 0.08, hat);
      if (place % 2 === 1) add(time, 0.2, clap);
    }
  }
  const loudest = samples.reduce((most, value) => Math.max(most, Math.abs(value)), 0.001);
  return samples.map((value) => (0.9 * value) / loudest);
};

/** Makes a song with clear beats and parts; the name's ending says in which format. */
export const makeSong = async (folder: string, name: string, plan: SongPlan): Promise<string> => {
  const wave = join(folder, name.endsWith('.wav') ? name : `${name}.wav`);
  await writeFile(wave, waveFile(play(plan)));
  if (wave === join(folder, name)) return wave;
  const path = await makeMedia(folder, name, '-i', wave, '-b:a', '192k');
  await rm(wave);
  return path;
};
