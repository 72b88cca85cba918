import { createReadStream } from 'node:fs';
import { rm, stat } from 'node:fs/promises';
import { LOST_AFTER_MS, runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import type { TimeSpan } from '../../common/films/documentary.ts';
import { hasRecogniser, recognise, SAMPLE_RATE } from './recogniser.ts';
import { punctuated, sentencesIn, understood, withRise } from './sentences.ts';
import { inTurns, type TurnWord } from './turns.ts';
import { findVoices, LEVELS_A_SECOND } from './voice-spans.ts';

export type Transcript = { words: TurnWord[]; language_code: string; partial: boolean };

const BYTES_A_SAMPLE = 2;
const BYTES_A_LEVEL = (SAMPLE_RATE / LEVELS_A_SECOND) * BYTES_A_SAMPLE;
const LOUDEST = 32_768;

/**
 * The recogniser takes much of what it hears beside a voice for words. Soft recordings are raised before:
 * the ends of their sentences would go with the noise.
 */
const WITHOUT_NOISE = [
  'highpass=f=80',
  'dynaudnorm=g=9:m=30:r=0.05',
  'afftdn=noise_reduction=20:noise_floor=-50:track_noise=1',
].join();

/** How loud a file of samples is, in decibels. */
const readLevels = async (samples: string): Promise<Float32Array> => {
  const { size } = await stat(samples);
  const levels = new Float32Array(Math.floor(size / BYTES_A_LEVEL));
  let at = 0;
  for await (const chunk of createReadStream(samples, { highWaterMark: 3000 * BYTES_A_LEVEL })) {
    const bytes = chunk as Buffer;
    for (let from = 0; from + BYTES_A_LEVEL <= bytes.length; from += BYTES_A_LEVEL) {
      let power = 0;
      for (let byte = from; byte < from + BYTES_A_LEVEL; byte += BYTES_A_SAMPLE)
        power += (bytes.readInt16LE(byte) / LOUDEST) ** 2;
      levels[at] = 10 * Math.log10(power / (BYTES_A_LEVEL / BYTES_A_SAMPLE) + 1e-10);
      at += 1;
    }
  }
  return levels;
};

const LONGEST_PIECE = 8;

/** Only when someone speaks, in pieces short enough to be read. */
const withoutWords = (voices: TimeSpan[]): TurnWord[] =>
  voices.flatMap(({ start, end }, at) => {
    const pieces = Math.ceil((end - start) / LONGEST_PIECE);
    return Array.from({ length: pieces }, (_, piece) => ({
      start: start + ((end - start) * piece) / pieces,
      end: start + ((end - start) * (piece + 1)) / pieces,
      type: 'word' as const,
      text: '(someone speaks)',
      speaker_id: `turn ${at}`,
    }));
  });

/** Real words at their times where the recogniser is installed, else only when someone speaks. */
export const transcribe = async (path: string, signal: AbortSignal): Promise<Transcript> => {
  const samples = `${path}.samples`;
  try {
    await runFFmpeg({
      inputs: [{ file: path }],
      output: [
        ...['-map', '0:a:0', '-af', WITHOUT_NOISE, '-ac', '1', '-ar', String(SAMPLE_RATE)],
        ...['-f', 's16le', samples],
      ],
      signal,
      stallMs: LOST_AFTER_MS,
    });
    const levels = await readLevels(samples);
    const voices = findVoices(levels);
    if (!(await hasRecogniser()))
      return { words: withoutWords(voices), language_code: '', partial: true };
    const { words, isWhole } = await recognise(samples, voices, { signal });
    const seconds = levels.length / LEVELS_A_SECOND;
    const sentences = understood(sentencesIn(words)).map((sentence) =>
      punctuated(withRise(sentence), seconds),
    );
    return { words: inTurns(sentences), language_code: 'en', partial: !isWhole };
  } finally {
    await rm(samples, { force: true });
  }
};
