import type {
  SpeechClip,
  TimeSpan,
  TranscriptWord,
} from '../../../../../common/films/documentary.ts';
import type { SpokenFile } from '../../../../../common/films/sound-map.ts';
import { clipFromWords, isWordIn } from '../../../model/words.ts';
import { transcriptParagraphs } from './paragraphs.ts';

/** What is read of each file, and where in it each word stands. */

export type TranscriptFile = Pick<SpokenFile, 'path' | 'name' | 'audioPath' | 'words'>;

/** A word in a text: the letters from `start` to before `end`. */
export interface WordSpan {
  word: TranscriptWord;
  start: number;
  end: number;
}

export interface TranscriptRow extends TranscriptFile {
  text: string;
  spans: WordSpan[];
}

/** Of letters. */
export interface TextRange {
  start: number;
  end: number;
}

export const textWithSpans = (words: TranscriptWord[]): Pick<TranscriptRow, 'text' | 'spans'> => {
  const spans: WordSpan[] = [];
  let text = '';
  for (const paragraph of transcriptParagraphs(words)) {
    if (text) text += '\n';
    for (const [place, { word }] of paragraph.entries()) {
      if (place > 0) text += ' ';
      const start = text.length;
      text += word.text;
      spans.push({ word, start, end: text.length });
    }
  }
  return { text, spans };
};

/** Files of the footage that have words, in the user's order, the others after them. */
export const transcriptRows = (
  files: TranscriptFile[],
  footage: { path: string }[],
  order: string[],
): TranscriptRow[] => {
  const known = new Set(footage.map(({ path }) => path));
  const places = new Map(order.map((path, place) => [path, place]));
  const placeOf = ({ path }: TranscriptFile) => places.get(path) ?? order.length;
  return files
    .filter(({ path, words }) => known.has(path) && words?.length)
    .map((file) => ({ ...file, ...textWithSpans(file.words ?? []) }))
    .sort((one, other) => placeOf(one) - placeOf(other));
};

const isRightToLeft = (code: number): boolean => code >= 0x590 && code <= 0x8ff;

const isLatin = (code: number): boolean => {
  const small = code | 32;
  return small >= 97 && small <= 122;
};

/** By the script that more of it is written in. */
export const textDirection = (text: string): 'rtl' | 'ltr' => {
  let balance = 0;
  for (let place = 0; place < text.length; place++) {
    const code = text.charCodeAt(place);
    balance += Number(isRightToLeft(code)) - Number(isLatin(code));
  }
  return balance > 0 ? 'rtl' : 'ltr';
};

export const spansWithin = (spans: WordSpan[], { start, end }: TextRange): WordSpan[] =>
  end > start ? spans.filter((span) => span.end > start && span.start < end) : [];

/** From the first of the words to the last. */
export const rangeOfSpans = (spans: WordSpan[]): TextRange | null => {
  const [first, last] = [spans[0], spans.at(-1)];
  return first && last ? { start: first.start, end: last.end } : null;
};

/** The word that is heard at a moment of the source. */
export const spokenSpan = (spans: WordSpan[], time: number): WordSpan | undefined =>
  spans.find(({ word }) => word.start <= time && time < word.end);

/** The words that are heard in one of the ranges. */
export const heardSpans = (spans: WordSpan[], ranges: TimeSpan[]): WordSpan[] =>
  spans.filter(({ word }) => ranges.some((range) => isWordIn(word, range)));

/** Whether there is anything to play. */
export const isHeard = ({ words = [] }: TranscriptFile): boolean =>
  (words.at(-1)?.end ?? 0) > (words[0]?.start ?? 0);

/** Some of a file's words, or all of them; null where nothing is heard. */
export const clipOfWords = (file: TranscriptFile, words = file.words ?? []): SpeechClip | null => {
  const { path, name, audioPath } = file;
  return clipFromWords({ path, name, audioPath, text: '', ranges: [] }, words);
};
