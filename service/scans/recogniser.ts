import { access, readFile, rm, writeFile } from 'node:fs/promises';
import { basename, delimiter, dirname, join } from 'node:path';
import { runProgram } from '../../backend/tools/run-program.ts';
import type { TimeSpan } from '../../common/films/documentary.ts';

export type HeardWord = TimeSpan & {
  text: string;
  /** How sure the recogniser is, 0 to 1. */
  sureness: number;
};

export const SAMPLE_RATE = 16_000;

const RECOGNISER = 'pocketsphinx_batch';
const MODEL = '/usr/share/pocketsphinx/model/en-us';
const FRAMES_A_SECOND = 100;
const SECONDS_AT_ONCE = 240;
/** A client waits little more than half an hour for hours of sound, and rather has some of it than none. */
const PATIENCE_MS = 25 * 60_000;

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

/** Lines "span channel start length word sureness"; marks such as <sil> and [NOISE] are no words. */
const readWords = (output: string, spans: TimeSpan[]): HeardWord[] =>
  output.split('\n').flatMap((line) => {
    const [span = '', , start, length, word = '', sureness] = line.trim().split(/\s+/);
    const from = spans[Number(span)]?.start;
    const text = word.replace(/\(\d+\)$/, '');
    if (from === undefined || !/^[a-z]/i.test(text)) return [];
    const begin = from + Number(start);
    return [{ text, start: begin, end: begin + Number(length), sureness: Number(sureness) }];
  });

const hear = async (
  samples: string,
  spans: TimeSpan[],
  signal: AbortSignal,
): Promise<HeardWord[]> => {
  const [list, words] = [`${samples}.spans`, `${samples}.words`];
  const lines = spans.map(({ start, end }, span) => {
    const [from, to] = [start, end].map((time) => Math.round(time * FRAMES_A_SECOND));
    return `${basename(samples)} ${from} ${to} ${span}`;
  });
  try {
    await writeFile(list, lines.join('\n'));
    const args = [
      ...['-adcin', 'yes', '-cepdir', dirname(samples), '-cepext', '', '-ctl', list, '-ctm', words],
      ...['-hmm', `${MODEL}/en-us`, '-lm', `${MODEL}/en-us.lm.bin`],
      ...['-dict', `${MODEL}/cmudict-en-us.dict`, '-logfn', '/dev/null'],
    ];
    const { code, errors } = await runProgram(RECOGNISER, args, { signal });
    signal.throwIfAborted();
    if (code !== 0) throw new Error(errors || `${RECOGNISER} failed.`);
    return readWords(await readFile(words, 'utf8'), spans);
  } finally {
    await Promise.all([list, words].map((path) => rm(path, { force: true })));
  }
};

/** Music knows no pauses: it takes the longest and tells the least, and comes last. */
const inPortions = (spans: TimeSpan[]): TimeSpan[][] => {
  const portions: TimeSpan[][] = [];
  let seconds = SECONDS_AT_ONCE;
  for (const span of spans.toSorted((a, b) => a.end - a.start - (b.end - b.start))) {
    if (seconds >= SECONDS_AT_ONCE) {
      portions.push([]);
      seconds = 0;
    }
    portions.at(-1)?.push(span);
    seconds += span.end - span.start;
  }
  return portions;
};

type Listening = {
  signal: AbortSignal;
  /** Once it ends, what was heard until then counts. */
  patience?: AbortSignal;
};

/**
 * The words spoken in each span of a file of samples. Each span is heard as a whole, so that its
 * first words are understood as well as its last.
 */
export const recognise = async (
  samples: string,
  spans: TimeSpan[],
  { signal, patience = AbortSignal.timeout(PATIENCE_MS) }: Listening,
): Promise<{ words: HeardWord[]; isWhole: boolean }> => {
  const words: HeardWord[] = [];
  let isWhole = false;
  const either = AbortSignal.any([signal, patience]);
  try {
    for (const portion of inPortions(spans)) words.push(...(await hear(samples, portion, either)));
    isWhole = true;
  } catch (error) {
    if (signal.aborted || !patience.aborted) throw error;
  }
  return { words: words.sort((a, b) => a.start - b.start), isWhole };
};
