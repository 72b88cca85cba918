import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ENVELOPE_RATE } from '../../common/sound/envelope.ts';
import { createChance } from './chance.ts';
import { makeMedia } from './media.ts';

/** How loud somebody speaks, syllable for syllable with pauses between; another seed says another thing. */
export const speechLoudness = (seconds: number, seed: number): Float64Array => {
  const { below } = createChance(seed);
  const values = new Float64Array(seconds * ENVELOPE_RATE);
  let at = 0;
  while (at < values.length) {
    const length = 10 + below(20);
    const loudness = 500 + below(3000);
    for (let step = 0; step < length && at + step < values.length; step++)
      values[at + step] = loudness * Math.sin((Math.PI * step) / length);
    at += length + (below(8) === 0 ? 40 + below(120) : below(5));
  }
  return values;
};

/** Half a second, as in most songs that are danced to. */
const BEAT = 0.5 * ENVELOPE_RATE;

/** How loud a band plays, whose drums rest in every fourth part of a song. */
export const songLoudness = (seconds: number, seed: number): Float64Array => {
  const { below } = createChance(seed);
  const values = new Float64Array(seconds * ENVELOPE_RATE);
  let tune: number[] = [];
  for (let note = 0; (note * BEAT) / 4 < values.length; note++) {
    const isNewPart = note % 128 === 0;
    if (isNewPart) tune = Array.from({ length: 16 }, () => below(2) * (200 + below(900)));
    const hasDrums = Math.floor(note / 128) % 4 > 0 && note % 4 === 0;
    const loudness = (tune[note % 16] ?? 0) + (hasDrums ? 3000 : 0);
    const from = Math.floor((note * BEAT) / 4);
    for (let at = from; at < Math.min(from + BEAT, values.length); at++)
      values[at] = (values[at] ?? 0) + loudness * Math.exp((from - at) / 8);
  }
  return values;
};

export interface Hearing {
  /** Seconds into what was said. */
  from: number;
  seconds: number;
  /** Seconds that what was said gains in each of the camera's. */
  drift?: number;
  /** Against the loudest syllables. */
  noise?: number;
  /** Against what is heard directly. */
  echo?: number;
  seed?: number;
}

/** The loudness that a camera across the room takes up: softer, with an echo and its own noise. */
export const heardFar = (
  said: Float64Array,
  { from, seconds, drift = 0, noise = 0.1, echo = 0.3, seed = 1 }: Hearing,
): Float64Array => {
  const { below } = createChance(seed);
  let held = 0;
  return Float64Array.from({ length: seconds * ENVELOPE_RATE }, (_, index) => {
    const at = from * ENVELOPE_RATE + index * (1 + drift);
    const before = Math.floor(at);
    const [a, b] = [said[before] ?? 0, said[before + 1] ?? 0];
    const direct = a + (b - a) * (at - before);
    held = 0.9 * held + 0.1 * echo * direct;
    return 0.2 * (direct + held + noise * below(3500));
  });
};

const SAMPLES_IN_VALUE = 80;

/** A sound of such a loudness: 16-bit samples of one channel, 8000 a second. */
export const speechSound = (loudness: Float64Array): Buffer => {
  const { below } = createChance(5);
  const samples = new Int16Array(loudness.length * SAMPLES_IN_VALUE);
  for (const [index, level] of loudness.entries())
    for (let at = 0; at < SAMPLES_IN_VALUE; at++)
      samples[index * SAMPLES_IN_VALUE + at] = (level * (below(4001) - 2000)) / 1000;
  return Buffer.from(samples.buffer);
};

/** A file with such a sound, beside a picture if FFmpeg is told of one. */
export const record = async (
  folder: string,
  name: string,
  loudness: Float64Array,
  ...picture: string[]
): Promise<string> => {
  const raw = join(folder, `${name}.raw`);
  writeFileSync(raw, speechSound(loudness));
  const sound = ['-f', 's16le', '-ar', '8000', '-ac', '1', '-i', raw];
  return makeMedia(folder, name, ...picture, ...sound, '-shortest');
};
