import type { TimeSpan } from '../../../common/films/documentary.ts';
import { leadsOn } from '../../scans/sentences.ts';

export type Utterance = TimeSpan & { text: string };

/** One utterance or several in a row, by their places in their source. */
export type Run = { source: number; first: number; last: number };

export type Sentence = TimeSpan & Run & { words: string[] };

const ENDS_SENTENCE = /[.!?…]["'”’)]*$/;
/** Shorter than any pause between two sentences. */
const NO_PAUSE = 0.25;
const LONGEST = 40;

/** Transcripts are parted after so many seconds, whoever speaks: such a part goes on in the next. */
const goesOn = (utterance: Utterance, next: Utterance): boolean => {
  const text = utterance.text.trim();
  if (ENDS_SENTENCE.test(text)) return false;
  return leadsOn(text.split(/\s+/).at(-1) ?? '') || next.start - utterance.end < NO_PAUSE;
};

export const wordsOf = (text: string): string[] =>
  text
    .toLowerCase()
    .replaceAll('’', "'")
    .match(/[\p{L}\d][\p{L}\p{M}\d']*/gu) ?? [];

/** Whole sentences, as far as pauses and full stops tell. */
export const sentencesOf = (utterances: Utterance[], source: number): Sentence[] => {
  const sentences: Sentence[] = [];
  for (const [at, utterance] of utterances.entries()) {
    const words = wordsOf(utterance.text);
    const [open, before] = [sentences.at(-1), utterances[at - 1]];
    if (open && before && goesOn(before, utterance) && utterance.end - open.start <= LONGEST) {
      open.last = at;
      open.end = utterance.end;
      open.words.push(...words);
    } else {
      const { start, end } = utterance;
      sentences.push({ source, first: at, last: at, start, end, words });
    }
  }
  return sentences;
};
