import type { SpeechClip, TimeSpan, TranscriptWord } from '../../../common/films/documentary.ts';

const SLACK = 0.05;

export const isWordIn = ({ start, end }: TimeSpan, ranges: TimeSpan[]): boolean =>
  ranges.some((range) => start >= range.start - SLACK && end <= range.end + SLACK);

/** The words that a clip plays, of those that it was cut from. */
export const wordsOfClip = (
  { wordIndices, ranges }: Pick<SpeechClip, 'wordIndices' | 'ranges'>,
  words: TranscriptWord[],
): TranscriptWord[] =>
  wordIndices
    ? wordIndices.flatMap((place) => words[place] ?? [])
    : words.filter((word) => isWordIn(word, ranges));
