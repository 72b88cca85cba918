import type { Sentence } from './sentences.ts';

/** Tells by their words how far apart the clocks of two cameras are that heard the same. */

/** A word that is said all the time tells nothing of when. */
const MOST_OFTEN = 3;
/** Words that must agree on the same difference, give or take a second. */
const FEWEST_WORDS = 4;
const LONG_WORD = 4;

type Said = Map<string, number[]>;

const saidIn = (sentences: Sentence[]): Said => {
  const said: Said = new Map();
  for (const { start, end, words } of sentences)
    for (const [place, word] of words.entries()) {
      if (word.length < LONG_WORD) continue;
      const time = start + ((end - start) * (place + 0.5)) / words.length;
      said.set(word, [...(said.get(word) ?? []), time]);
    }
  return said;
};

const differenceOf = (one: Said, other: Said): number | undefined => {
  const agreeing = new Map<number, Set<string>>();
  for (const [word, times] of one) {
    const others = other.get(word) ?? [];
    if (times.length > MOST_OFTEN || others.length > MOST_OFTEN) continue;
    for (const difference of times.flatMap((time) => others.map((later) => later - time)))
      for (const second of [Math.floor(difference), Math.ceil(difference)])
        agreeing.set(second, (agreeing.get(second) ?? new Set()).add(word));
  }
  const [best] = [...agreeing].sort(([, a], [, b]) => b.size - a.size);
  return best && best[1].size >= FEWEST_WORDS ? best[0] : undefined;
};

/** Whether two sentences were spoken at the same time, as far as their sources tell. */
export type HeardTogether = (one: Sentence, other: Sentence) => boolean;

export const createHeardTogether = (sources: Sentence[][]): HeardTogether => {
  const said = new Map(sources.map((sentences) => [sentences[0]?.source, saidIn(sentences)]));
  const differences = new Map<string, number | undefined>();
  return (one, other) => {
    const key = `${one.source} ${other.source}`;
    const [own, others] = [said.get(one.source), said.get(other.source)];
    if (!differences.has(key)) differences.set(key, own && others && differenceOf(own, others));
    const difference = differences.get(key);
    if (difference === undefined) return false;
    const shared =
      Math.min(one.end + difference, other.end) - Math.max(one.start + difference, other.start);
    return shared > Math.min(one.end - one.start, other.end - other.start) / 2;
  };
};
