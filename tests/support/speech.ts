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

export interface Hearing {
  /** Seconds into what was said. */
  from: number;
  seconds: number;
  /** Seconds that what was said gains in each of the camera's. */
  drift?: number;
  /** Against the loudest syllables. */
  noise?: number;
  seed?: number;
}

/** The loudness that a camera across the room takes up: softer, with an echo and its own noise. */
export const heardFar = (
  said: Float64Array,
  { from, seconds, drift = 0, noise = 0.1, seed = 1 }: Hearing,
): Float64Array => {
  const { below } = createChance(seed);
  let echo = 0;
  return Float64Array.from({ length: seconds * ENVELOPE_RATE }, (_, index) => {
    const at = from * ENVELOPE_RATE + index * (1 + drift);
    const before = Math.floor(at);
    const [a, b] = [said[before] ?? 0, said[before + 1] ?? 0];
    const direct = a + (b - a) * (at - before);
    echo = 0.9 * echo + 0.03 * direct;
    return 0.2 * (direct + echo + noise * below(3500));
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
