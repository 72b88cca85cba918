import { access, mkdir, readdir, rm, stat } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { probeMedia } from '../../backend/tools/probe-media.ts';
import { runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import { runProgram } from '../../backend/tools/run-program.ts';

type Word = {
  start: number;
  end: number;
  type: 'word';
  text: string;
  speaker_id: string;
};

export type Transcript = { words: Word[]; language_code: string; partial: boolean };

const MODEL = '/usr/share/pocketsphinx/model/en-us';
const RECOGNISER = 'pocketsphinx_continuous';

const SAMPLE_RATE = 16_000;
const BYTES_A_SECOND = 2 * SAMPLE_RATE;
/** The recogniser remembers all it heard since the last pause, and a party has none. */
const PIECE_SECONDS = 120;
const LONGEST_SPAN = 8;
/** A reel holds hours of sound. */
const LISTEN_MS = 20 * 60_000;

/** Lines "word start end confidence"; marks such as <sil> and [NOISE] are no words. */
const readWords = (output: string, offset: number): Word[] =>
  output.split('\n').flatMap((line): Word[] => {
    const [, text, start, end] =
      /^([a-z][\w'.-]*)(?:\(\d+\))? ([\d.]+) ([\d.]+) [\d.]+\s*$/i.exec(line) ?? [];
    if (text === undefined) return [];
    const times = { start: offset + Number(start), end: offset + Number(end) };
    return [{ ...times, type: 'word', text, speaker_id: 'speaker' }];
  });

const recognise = async (path: string, signal: AbortSignal): Promise<Word[]> => {
  const folder = `${path}.samples`;
  try {
    await mkdir(folder, { recursive: true });
    await runFFmpeg({
      inputs: [{ file: path }],
      output: [
        ...['-map', '0:a:0', '-ac', '1', '-ar', String(SAMPLE_RATE), '-c:a', 'pcm_s16le'],
        ...['-f', 'segment', '-segment_format', 's16le', '-segment_time', String(PIECE_SECONDS)],
        join(folder, '%05d'),
      ],
      signal,
      timeoutMs: LISTEN_MS,
    });
    const words: Word[] = [];
    let offset = 0;
    for (const name of (await readdir(folder)).sort()) {
      const piece = join(folder, name);
      words.push(...readWords(await runRecogniser(piece, signal), offset));
      offset += (await stat(piece)).size / BYTES_A_SECOND;
    }
    return words;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
};

const runRecogniser = async (samples: string, signal: AbortSignal): Promise<string> => {
  const args = [
    ...['-infile', samples, '-time', 'yes', '-logfn', '/dev/null'],
    ...['-hmm', `${MODEL}/en-us`, '-lm', `${MODEL}/en-us.lm.bin`],
    ...['-dict', `${MODEL}/cmudict-en-us.dict`],
  ];
  const { code, output, errors } = await runProgram(RECOGNISER, args, {
    signal,
    timeoutMs: LISTEN_MS,
  });
  signal.throwIfAborted();
  if (code !== 0) throw new Error(errors || `${RECOGNISER} failed.`);
  return output.toString('utf8');
};

/** Where someone is loud enough to be speaking, from the pauses between, in pieces short enough to read. */
export const readSpans = (log: string, duration: number): Word[] => {
  const words: Word[] = [];
  const add = (from: number, to: number) => {
    const pieces = Math.ceil((to - from) / LONGEST_SPAN);
    for (let piece = 0; to - from > 0.3 && piece < pieces; piece++) {
      const start = from + ((to - from) * piece) / pieces;
      const end = from + ((to - from) * (piece + 1)) / pieces;
      words.push({ start, end, type: 'word', text: '(someone speaks)', speaker_id: 'speaker' });
    }
  };
  let from = 0;
  for (const [, event, time] of log.matchAll(/silence_(start|end)=(-?[\d.]+)/g)) {
    if (event === 'start') add(from, Number(time));
    from = event === 'start' ? duration : Number(time);
  }
  add(from, duration);
  return words;
};

const findSpans = async (path: string, signal: AbortSignal): Promise<Word[]> => {
  const { format } = await probeMedia(path, ['-show_entries', 'format=duration'], { signal });
  const filter = 'silencedetect=noise=-35dB:d=0.6,ametadata=print:file=-';
  const { output } = await runFFmpeg({
    inputs: [{ file: path }],
    output: ['-af', filter, '-f', 'null', '-'],
    signal,
    timeoutMs: LISTEN_MS,
  });
  return readSpans(output.toString('utf8'), Number(format.duration));
};

const isThere = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

/** Whether spoken words can be written down here. */
export const hasRecogniser = async (): Promise<boolean> => {
  const folders = (process.env.PATH ?? '').split(delimiter);
  const programs = await Promise.all(folders.map((folder) => isThere(join(folder, RECOGNISER))));
  return programs.includes(true) && isThere(MODEL);
};

/** Real words at their times where the recogniser is installed, else only when someone speaks. */
export const transcribe = async (path: string, signal: AbortSignal): Promise<Transcript> => {
  if (await hasRecogniser())
    return { words: await recognise(path, signal), language_code: 'en', partial: false };
  return { words: await findSpans(path, signal), language_code: '', partial: true };
};
