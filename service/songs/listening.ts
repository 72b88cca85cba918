import { LOST_AFTER_MS, runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import { breathe } from '../work/breathe.ts';
import { createSpectrum } from './spectrum.ts';

const SAMPLE_RATE = 22_050;
const HOP = 256;
const WINDOW = 1024;
const BANDS = 24;
const LOW_BANDS = 5;
const LOWEST_HZ = 40;
const HIGHEST_HZ = 10_000;
const LONGEST_SECONDS = 30 * 60;

/** A song as a row of frames, `frameRate` a second. */
export type Sound = {
  frameRate: number;
  frames: number;
  duration: number;
  /** How much louder each band got, over all bands and over the bass alone. */
  onsets: Float32Array;
  bassOnsets: Float32Array;
  /** Loudness of every band, frame after frame. */
  bands: Float32Array;
  bandCount: number;
};

/** The mean loudness of every band from one frame up to another. */
export const colourOf = ({ bands, bandCount }: Sound, from: number, to: number): number[] =>
  Array.from({ length: bandCount }, (_, band) => {
    let sum = 0;
    for (let frame = from; frame < to; frame++) sum += bands[frame * bandCount + band] ?? 0;
    return sum / Math.max(1, to - from);
  });

// Bands as the ear hears them: each a fixed ratio wider than the one below.
const bandOfBin = Int8Array.from({ length: WINDOW / 2 }, (_, bin) => {
  const hertz = (bin * SAMPLE_RATE) / WINDOW;
  if (hertz < LOWEST_HZ || hertz >= HIGHEST_HZ) return -1;
  return Math.floor((BANDS * Math.log(hertz / LOWEST_HZ)) / Math.log(HIGHEST_HZ / LOWEST_HZ));
});

/** Decodes a song and measures it while it streams past: its samples are never all in memory. */
export const listen = async (path: string, signal?: AbortSignal): Promise<Sound> => {
  const spectrum = createSpectrum(WINDOW);
  const most = Math.ceil((LONGEST_SECONDS * SAMPLE_RATE) / HOP);
  const onsets = new Float32Array(most);
  const bassOnsets = new Float32Array(most);
  const bands = new Float32Array(most * BANDS);
  let frames = 0;
  let samples = 0;

  // Half a window of silence first, so that frame n is centred on n hops.
  let pending: Float32Array = new Float32Array(WINDOW / 2);
  let odd = Buffer.alloc(0);

  const measure = (power: Float64Array): void => {
    const now = frames * BANDS;
    for (const [bin, value] of power.entries()) {
      const band = bandOfBin[bin] as number;
      if (band >= 0) (bands[now + band] as number) += value;
    }
    let rise = 0;
    let bassRise = 0;
    for (let band = 0; band < BANDS; band++) {
      const loudness = Math.log1p(10 * (bands[now + band] as number));
      bands[now + band] = loudness;
      const before = frames > 0 ? (bands[now + band - BANDS] as number) : loudness;
      const louder = Math.max(0, loudness - before);
      rise += louder;
      if (band < LOW_BANDS) bassRise += louder;
    }
    onsets[frames] = rise;
    bassOnsets[frames] = bassRise;
    frames += 1;
  };

  await runFFmpeg({
    inputs: [{ file: path }],
    output: [
      ...['-map', '0:a:0', '-t', String(LONGEST_SECONDS)],
      ...['-ac', '1', '-ar', String(SAMPLE_RATE), '-f', 'f32le', '-'],
    ],
    signal,
    stallMs: LOST_AFTER_MS,
    onOutput: async (chunk) => {
      const bytes = Buffer.concat([odd, chunk]);
      const whole = bytes.length - (bytes.length % 4);
      odd = bytes.subarray(whole);
      const fresh = new Float32Array(new Uint8Array(bytes.subarray(0, whole)).buffer);
      samples += fresh.length;
      const joined = new Float32Array(pending.length + fresh.length);
      joined.set(pending);
      joined.set(fresh, pending.length);
      let offset = 0;
      for (; offset + WINDOW <= joined.length && frames < most; offset += HOP)
        measure(spectrum(joined, offset));
      pending = joined.slice(offset);
      await breathe();
    },
  });

  return {
    frameRate: SAMPLE_RATE / HOP,
    frames,
    duration: samples / SAMPLE_RATE,
    onsets: onsets.subarray(0, frames),
    bassOnsets: bassOnsets.subarray(0, frames),
    bands: bands.subarray(0, frames * BANDS),
    bandCount: BANDS,
  };
};
