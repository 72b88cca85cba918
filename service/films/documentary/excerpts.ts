import type { SoundType } from '../../../common/films/documentary.ts';
import { type Fields, finite, listField, listOf, recordOf } from '../../requests/fields.ts';
import { refuse } from '../../requests/refusal.ts';
import { createHeardTogether, type HeardTogether } from './heard-together.ts';
import { type Run, type Sentence, sentencesOf, type Utterance } from './sentences.ts';
import { SOUND_TYPES, soundsLike } from './sound-types.ts';

export type SpeechRequest = { type: SoundType; sources: Utterance[][] };

/** `excerpts` are proposed; nothing but what is `eligible` can be chosen in their place. */
export type SpeechChoice = { excerpts: Run[]; eligible: Run[] };

export const readSpeechRequest = (body: Fields): SpeechRequest => ({
  type:
    SOUND_TYPES.find((type) => listOf(body.types).includes(type)) ??
    refuse(400, `"types" must name one of: ${SOUND_TYPES.join(', ')}.`),
  sources: listField(body, 'sources').map((source) =>
    listOf(recordOf(source).utterances).map((spoken) => {
      const { start, end, text } = recordOf(spoken);
      return {
        start: finite(start) ?? 0,
        end: finite(end) ?? 0,
        text: typeof text === 'string' ? text : '',
      };
    }),
  ),
});

/** Together they open a film: long enough to tell something, and over before anyone waits for it. */
const MOST_SECONDS = 30;
const LEAST_WORDS = 5;
/** A day has thousands of sentences. */
const MOST_COMPARED = 300;
/** What follows so soon belongs to the excerpt before, unless that would grow too long to be moved about. */
const SAME_BREATH = 2.5;
const LONGEST_EXCERPT = 15;

/** Words of this length carry what a sentence is about. */
const TELLING = /^[\p{L}\d']{4,}$/u;
const tellingWords = ({ words }: Sentence): Set<string> =>
  new Set(words.filter((word) => TELLING.test(word)));

/** Of noise and music a recogniser makes single short words. */
const saysSomething = (sentence: Sentence): boolean =>
  sentence.words.length >= 3 && tellingWords(sentence).size >= 1;

type Rated = Sentence & { likeness: number; value: number; telling: Set<string> };

const rate = (sentence: Sentence, type: SoundType): Rated => {
  const telling = tellingWords(sentence);
  const likeness = soundsLike(sentence.words.join(' '))[type];
  return { ...sentence, telling, likeness, value: likeness + Math.min(12, telling.size) / 12 };
};

/** Two cameras hear the same speech, each a little differently. */
const saysTheSame = (one: Rated, other: Rated): boolean => {
  const least = Math.min(one.telling.size, other.telling.size);
  const shared = [...one.telling].filter((word) => other.telling.has(word)).length;
  return least >= 2 && shared / least > 0.5;
};

/** Of what several sources heard, only what the best of them did. */
const heardOnce = (sentences: Rated[], areTogether: HeardTogether): Rated[] => {
  const worth = new Map<number, number>();
  for (const { source, value } of sentences) worth.set(source, (worth.get(source) ?? 0) + value);
  const heard: Rated[] = [];
  for (const one of sentences.toSorted(
    (a, b) => (worth.get(b.source) ?? 0) - (worth.get(a.source) ?? 0),
  ))
    if (
      !heard.some(
        (other) =>
          other.source !== one.source && (saysTheSame(one, other) || areTogether(one, other)),
      )
    )
      heard.push(one);
  return heard;
};

const lengthOf = ({ start, end }: Sentence): number => end - start;

const propose = (sources: Rated[][]): Rated[] => {
  const alike = sources.filter((sentences) => sentences.some(({ likeness }) => likeness > 0));
  const best = (alike.length > 0 ? alike : sources)
    .flat()
    .filter(({ words }) => words.length >= LEAST_WORDS)
    .toSorted((a, b) => b.value - a.value)
    .slice(0, MOST_COMPARED);
  let left = MOST_SECONDS;
  return heardOnce(best, createHeardTogether(sources))
    .toSorted((a, b) => b.value - a.value)
    .filter((sentence) => {
      const length = lengthOf(sentence);
      if (length > left) return false;
      left -= length;
      return true;
    })
    .toSorted((a, b) => a.source - b.source || a.first - b.first);
};

/** One run in place of those that follow each other. */
const join = (sentences: Sentence[], longestGap: number, longest: number): Run[] => {
  const runs: Run[] = [];
  let [start, end] = [0, 0];
  for (const { source, first, last, ...time } of sentences) {
    const open = runs.at(-1);
    const follows = open?.source === source && open.last === first - 1;
    if (follows && time.start - end <= longestGap && time.end - start <= longest) open.last = last;
    else {
      runs.push({ source, first, last });
      start = time.start;
    }
    end = time.end;
  }
  return runs;
};

/** One phrase, such as "I am so happy", is said in vows, toasts and interviews alike. */
const CLEARLY = 3;

/**
 * The sources that sound most like the type. What sounds less like another one than `clearly` tells
 * nothing against it.
 */
const fitting = (sources: Sentence[][], type: SoundType, clearly = 0): Sentence[][] => {
  const likeness = sources.map((sentences) =>
    soundsLike(sentences.flatMap(({ words }) => words).join(' ')),
  );
  return sources.filter((_, at) => {
    const here = likeness[at] as Record<SoundType, number>;
    const most = Math.max(...SOUND_TYPES.map((other) => here[other]));
    return most < clearly || here[type] >= most / 2;
  });
};

export const chooseExcerpts = ({ type, sources }: SpeechRequest): SpeechChoice => {
  const spoken = sources
    .map((utterances, source) => sentencesOf(utterances, source).filter(saysSomething))
    .filter((sentences) => sentences.length > 0);
  const fit = fitting(spoken, type);
  const usable = fitting(spoken, type, CLEARLY);
  const rated = fit.map((sentences) => sentences.map((sentence) => rate(sentence, type)));
  return {
    excerpts: join(propose(rated), SAME_BREATH, LONGEST_EXCERPT),
    // Whoever asks for vows where only toasts were filmed can still take one of them.
    eligible: join((usable.length > 0 ? usable : spoken).flat(), Infinity, Infinity),
  };
};
