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

const LEAST_SURE = 0.4;
const FEWEST_WORDS_A_SECOND = 0.8;
const MURMUR = /^(?:o+h+|a+h+|uh|um|hm+|ha)$/i;
/** Who was understood a moment ago is still speaking. */
const MOMENT = 5;

const startOf = (sentence: HeardWord[]): number => sentence[0]?.start ?? 0;
const endOf = (sentence: HeardWord[]): number => sentence.at(-1)?.end ?? 0;

/** Without what nobody said: music and loud rooms give words too, slowly and with little certainty. */
export const understood = (sentences: HeardWord[][]): HeardWord[][] =>
  sentences.filter((sentence, at) => {
    const around = sentences
      .slice(Math.max(0, at - 1), at + 2)
      .filter(
        (other) =>
          startOf(other) - endOf(sentence) < MOMENT && startOf(sentence) - endOf(other) < MOMENT,
      );
    const seconds = endOf(sentence) - startOf(sentence);
    return (
      mean(around.flat().map(({ sureness }) => sureness)) >= LEAST_SURE &&
      sentence.length / seconds >= FEWEST_WORDS_A_SECOND &&
      sentence.some(({ text }) => !MURMUR.test(text))
    );
  });

/** A voice rises a moment before its first word is recognised, and films are cut between two frames. */
const RISE = 0.06;

/** From its first sound: a film that is cut where the first word was recognised would swallow some of it. */
export const withRise = (sentence: HeardWord[]): HeardWord[] =>
  sentence.map((word, at) =>
    at === 0 ? { ...word, start: Math.max(0, word.start - RISE) } : word,
  );

const ASKS =
  /^(?:(?:and|so|but|now) )?(?:(?:who|what|when|where|why|how) )?(?:am|is|are|was|were|do|does|did|have|has|will|would|can|could|shall|should) (?:i|you|he|she|it|we|they|this|that|there)\b/i;

const withCapital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** Speech this near to an end of the sound was cut there, and goes on in the sound beside it. */
const CUT = 0.1;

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
