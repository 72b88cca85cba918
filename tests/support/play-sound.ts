/*
 * Measures how loud a film or a timeline is in each tenth of a second, as two lists that can be
 * compared. A film's sound is decoded by FFmpeg to samples of one channel. A timeline's audible
 * cuts are decoded the same way and summed with their gains, and then both take the same measure.
 */
import { runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import { IN_STEREO } from '../../backend/tools/sound-filters.ts';
import { gainAt } from './gain-at.ts';
import type { ReadTimeline } from './read-timeline.ts';

const RATE = 8000;
/** What the left loudspeaker plays of a file. */
const samplesOf = async (file: string, ...options: string[]): Promise<Float32Array> => {
  const format = [
    '-vn',
    '-af',
    `${IN_STEREO},pan=mono|c0=FL`,
    '-ar',
    `${RATE}`,
    '-f',
    'f32le',
    '-',
  ];
  const { output } = await runFFmpeg({ inputs: [{ file, options }], output: format });
  return new Float32Array(new Uint8Array(output).buffer);
};

/** Plays the sounds of a timeline together, each track's channel as its whole source. */
const mixOf = async ({ cuts, length }: ReadTimeline): Promise<Float32Array> => {
  const mix = new Float32Array(Math.round(length * RATE));
  // Cuts with the same file and start share a key and are mixed once, the last of them winning;
  // otherwise a sound cut once per channel would be added twice.
  const heard = new Map(
    cuts
      .filter(({ kind, isMuted }) => kind === 'audio' && !isMuted)
      .map((cut) => [`${cut.file} ${cut.start}`, cut]),
  );
  for (const { file, sourceIn, start, end, levels } of heard.values()) {
    const samples = await samplesOf(file, '-ss', `${sourceIn}`, '-t', `${end - start}`);
    samples.forEach((sample, index) => {
      // A cut that starts at 1.5 seconds puts its first sample at 12000. Samples past the
      // timeline's end are dropped, and the gain is read at the timeline's time, not the cut's.
      const at = Math.round(start * RATE) + index;
      if (at < mix.length) mix[at] = (mix[at] ?? 0) + sample * gainAt(levels, at / RATE);
    });
  }
  return mix;
};

/** How loud each tenth of a second is. */
const loudness = (samples: Float32Array): number[] =>
  Array.from({ length: Math.floor((samples.length * 10) / RATE) }, (_, index) => {
    // Each part has 800 samples. Of 4100 samples the first 4000 make five parts, and the last 100
    // are left out.
    const part = samples.subarray((index * RATE) / 10, ((index + 1) * RATE) / 10);
    return Math.sqrt(part.reduce((sum, sample) => sum + sample * sample, 0) / part.length);
  });

export const loudnessOfFilm = async (file: string): Promise<number[]> =>
  loudness(await samplesOf(file));

export const loudnessOfTimeline = async (timeline: ReadTimeline): Promise<number[]> =>
  loudness(await mixOf(timeline));
