import { mean } from '../work/numbers.ts';
import type { HeardWord } from './recogniser.ts';

/** Between two sentences one breathes; a shorter pause is a comma's. */
const SENTENCE_PAUSE = 0.4;
const LEADS_ON =
  /^(?:a|an|the|and|or|but|of|to|in|on|at|by|for|with|from|my|your|our|his|her|their|is|are|was|were|be|as|if|that|who|when|because|so|i|i'm|we|very)$/i;
const LONG_PAUSE = 1;

/** After such a word one only stops to think. */
export const leadsOn = (word: string): boolean => LEADS_ON.test(word);

const isLast = (word: HeardWord, next: HeardWord | undefined): boolean => {
  if (!next) return true;
  const pause = next.start - word.end;
  return pause >= (leadsOn(word.text) ? LONG_PAUSE : SENTENCE_PAUSE);
};

/** Words as they follow each other until someone pauses. */
export const sentencesIn = (words: HeardWord[]): HeardWord[][] => {
  const sentences: HeardWord[][] = [];
  let open: HeardWord[] = [];
  for (const [at, word] of words.entries()) {
    open.push(word);
    if (!isLast(word, words[at + 1])) continue;
    sentences.push(open);
    open = [];
  }
  return sentences;
};

const LEAST_SURE = 0.33;
const FEWEST_WORDS_A_SECOND = 0.8;
const MURMUR = /^(?:o+h+|a+h+|uh|um|hm+|ha)$/i;

/** Out of music and loud rooms come words that nobody said, slowly and with little certainty. */
export const isUnderstood = (sentence: HeardWord[]): boolean => {
  const seconds = (sentence.at(-1)?.end ?? 0) - (sentence[0]?.start ?? 0);
  return (
    mean(sentence.map(({ sureness }) => sureness)) >= LEAST_SURE &&
    sentence.length / seconds >= FEWEST_WORDS_A_SECOND &&
    sentence.some(({ text }) => !MURMUR.test(text))
  );
};

const ASKS =
  /^(?:(?:and|so|but|now) )?(?:(?:who|what|when|where|why|how) )?(?:am|is|are|was|were|do|does|did|have|has|will|would|can|could|shall|should) (?:i|you|he|she|it|we|they|this|that|there)\b/i;

const withCapital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** Speech this near to an end of the sound was cut there, and goes on in the sound beside it. */
const CUT = 0.3;

/** The recogniser writes no capitals and no full stops; of the sound it is told the length. */
export const punctuated = (sentence: HeardWord[], seconds: number): HeardWord[] => {
  const end = ASKS.test(sentence.map(({ text }) => text).join(' ')) ? '?' : '.';
  return sentence.map((word, at) => {
    const isFirst = at === 0 && word.start > CUT;
    const isLast = at === sentence.length - 1 && word.end < seconds - CUT;
    const text = isFirst || /^i(?:'|$)/.test(word.text) ? withCapital(word.text) : word.text;
    return { ...word, text: isLast ? text + end : text };
  });
};
