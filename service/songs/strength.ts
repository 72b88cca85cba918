import { runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import { mean } from '../work/numbers.ts';

const PARTS_A_SECOND = 10;
const SAMPLES_IN_PART = 800;
const PASSAGE_SECONDS = 4;
const LISTEN_MS = 5 * 60_000;

/** How loud the music is during a slot, from 0 for the calmest part of the song to 1. */
export type Strength = (start: number, end: number) => number;

/** Hears how strong the music of a film is; `trim` is where in the file the film begins. */
export const hearStrength = async (
  path: string,
  trim: number,
  signal: AbortSignal,
): Promise<Strength> => {
  const { output } = await runFFmpeg({
    inputs: [{ file: path }],
    output: [
      ...['-map', '0:a:0', '-ss', String(trim)],
      ...['-ac', '1', '-ar', String(PARTS_A_SECOND * SAMPLES_IN_PART), '-f', 's16le', '-'],
    ],
    signal,
    timeoutMs: LISTEN_MS,
  });
  const powers: number[] = [];
  for (let at = 0; at + 2 * SAMPLES_IN_PART <= output.length; at += 2 * SAMPLES_IN_PART) {
    let power = 0;
    for (let sample = 0; sample < SAMPLES_IN_PART; sample++)
      power += output.readInt16LE(at + 2 * sample) ** 2;
    powers.push(power);
  }
  const loudness = (start: number, end: number): number => {
    const from = Math.floor(start * PARTS_A_SECOND);
    const parts = powers.slice(from, Math.max(from + 1, Math.ceil(end * PARTS_A_SECOND)));
    return Math.sqrt(mean(parts));
  };
  const seconds = powers.length / PARTS_A_SECOND;
  const passages = Array.from({ length: Math.ceil(seconds / PASSAGE_SECONDS) }, (_, passage) =>
    loudness(passage * PASSAGE_SECONDS, (passage + 1) * PASSAGE_SECONDS),
  ).sort((a, b) => a - b);
  const calm = passages[Math.floor(passages.length / 10)] ?? 0;
  const strong = passages.at(-1) ?? 0;
  // A song of one loudness all through has no strong passages: small changes mean nothing.
  const range = Math.max(strong - calm, strong / 4) || 1;
  return (start, end) => Math.max(0, Math.min(1, (loudness(start, end) - calm) / range));
};
