/*
 * Walks a file's timed words once and opens a new paragraph wherever `begins` finds a long gap,
 * another speaker, a finished question or enough length. A second pass through `partQuestion` may
 * then split a closing question off. No word is dropped or moved: joined again, the paragraphs
 * give the input in order, each word with its index there.
 */
import type { TranscriptWord } from '../../../../../common/films/documentary.ts';

/** Breaks a file's words into paragraphs that read as they were said. */

export interface PlacedWord {
  word: TranscriptWord;
  /** In the file's words. */
  index: number;
}

/** Hebrew marks among them. */
const CLOSING = '["\'׳״]?$';
/**
 * Anchored at the end, with room for one closing mark: `why?"` matches, `why?!` does not.
 */
const QUESTION = new RegExp(`\\?${CLOSING}`);
const SENTENCE = new RegExp(`[.!?…]${CLOSING}`);
const STATEMENT = new RegExp(`[.!…]${CLOSING}`);

const PAUSE = 1.5;
const SPEAKERS_PAUSE = 4;
const FULL_WORDS = 45;
const MOST_WORDS = 85;

export const endsQuestion = (text: string): boolean => QUESTION.test(text.trimEnd());

const isKnown = (speaker: string | undefined): speaker is string =>
  Boolean(speaker) && speaker !== 'unknown';

const begins = (paragraph: PlacedWord[], word: TranscriptWord): boolean => {
  const last = paragraph.at(-1)?.word;
  if (!last) return false;
  // Two unknown speakers do not count as the same one. A gap of 2 seconds therefore parts their
  // words, while a known speaker's own words stay together up to 4 seconds.
  const isSameSpeaker = isKnown(word.speaker) && word.speaker === last.speaker;
  return (
    word.start - last.end > (isSameSpeaker ? SPEAKERS_PAUSE : PAUSE) ||
    (Boolean(word.speaker && last.speaker) && word.speaker !== last.speaker) ||
    (!isSameSpeaker && QUESTION.test(last.text)) ||
    (paragraph.length >= FULL_WORDS && SENTENCE.test(last.text)) ||
    paragraph.length >= MOST_WORDS
  );
};

/** Where nobody knows who spoke, a question at the end stands by itself. */
const partQuestion = (paragraph: PlacedWord[]): PlacedWord[][] => {
  const isKnownThroughout = paragraph.every(({ word }) => isKnown(word.speaker));
  const last = paragraph.at(-1)?.word.text ?? '';
  if (isKnownThroughout || !QUESTION.test(last)) return [paragraph];
  // The last word is left out, as it is the question itself. In "Fine. Did you go?" the statement
  // ends at place 0, which gives "Fine." and "Did you go?".
  const statement = paragraph.slice(0, -1).findLastIndex(({ word }) => STATEMENT.test(word.text));
  if (statement === -1) return [paragraph];
  return [paragraph.slice(0, statement + 1), paragraph.slice(statement + 1)];
};

export const transcriptParagraphs = (words: TranscriptWord[]): PlacedWord[][] => {
  const paragraphs: PlacedWord[][] = [];
  let open: PlacedWord[] = [];
  for (const [index, word] of words.entries()) {
    if (open.length === 0 || begins(open, word)) {
      open = [];
      paragraphs.push(open);
    }
    open.push({ word, index });
  }
  return paragraphs.flatMap(partQuestion);
};
