import { setImmediate as breathe } from 'node:timers/promises';

/** Each point's maximum and then its minimum, from -1 to 1. */
export interface Waveform {
  points: number;
  pairs: Float32Array<ArrayBuffer>;
}

const HEADER = 20;

/** Reads what the audiowaveform tool wrote; each of its points begins with the minimum. */
export const parseAudioWaveformData = (bytes: Buffer): Waveform => {
  if (bytes.length < HEADER) throw new Error('Invalid audiowaveform data');
  const points = bytes.readUInt32LE(16);
  const width = bytes.readUInt32LE(4) === 1 ? 1 : 2;
  if (bytes.readInt32LE(0) !== 1 || points === 0 || bytes.length < HEADER + 2 * points * width)
    throw new Error('Unsupported audiowaveform data');
  const value = (index: number): number =>
    width === 1
      ? bytes.readInt8(HEADER + index) / 128
      : bytes.readInt16LE(HEADER + 2 * index) / 32_768;
  const pairs = new Float32Array(2 * points);
  for (let at = 0; at < pairs.length; at += 2) {
    pairs[at] = value(at + 1);
    pairs[at + 1] = value(at);
  }
  return { points, pairs };
};

/** A song has a hundred thousand points: the back-end answers the window in between. */
const POINTS_AT_ONCE = 8192;

/** The same from plain samples. Every point covers one at least, so a short sound repeats some. */
export const waveformOf = async (samples: Int16Array, points: number): Promise<Waveform> => {
  const pairs = new Float32Array(2 * points);
  for (let point = 0; point < points; point++) {
    if (point % POINTS_AT_ONCE === 0) await breathe();
    const start = Math.floor((point / points) * samples.length);
    const end = Math.max(start + 1, Math.floor(((point + 1) / points) * samples.length));
    let max = -32_768;
    let min = 32_767;
    for (let index = start; index < end; index++) {
      const sample = samples[index] as number;
      if (sample > max) max = sample;
      if (sample < min) min = sample;
    }
    pairs[2 * point] = max / 32_768;
    pairs[2 * point + 1] = min / 32_768;
  }
  return { points, pairs };
};

/** The largest level of each equal stretch, from 0 to 1; 0 where a short sound has ended. */
export const peaksOf = (samples: Int16Array, count: number): number[] => {
  const step = Math.max(1, Math.floor(samples.length / count));
  return Array.from({ length: count }, (_, peak) => {
    let level = 0;
    const end = Math.min((peak + 1) * step, samples.length);
    for (let index = peak * step; index < end; index++)
      level = Math.max(level, Math.abs(samples[index] as number));
    return level / 32_768;
  });
};
