import type { SpeechClip, TimeSpan, TranscriptWord } from '../../../common/films/documentary.ts';
import { clipRanges } from '../model/clips.ts';
import { clipFromWords } from '../model/words.ts';

/** By its middle: a short word lies almost as a whole in the pause beside a range that ends with its neighbour. */
const isWordIn = ({ start, end }: TimeSpan, ranges: TimeSpan[]): boolean => {
  const middle = (start + end) / 2;
  return ranges.some((range) => middle >= range.start && middle <= range.end);
};

/** The words that a clip plays, of those that it was cut from. */
export const wordsOfClip = (clip: SpeechClip, words: TranscriptWord[]): TranscriptWord[] => {
  const ranges = clipRanges(clip);
  return clip.wordIndices
    ? clip.wordIndices.flatMap((place) => words[place] ?? [])
    : words.filter((word) => isWordIn(word, ranges));
};

/** Takes a word out of a clip or puts it back; the last one stays. */
export const toggleWord = (
  clip: SpeechClip,
  words: TranscriptWord[],
  word: TranscriptWord,
): SpeechClip => {
  const played = new Set(wordsOfClip(clip, words));
  if (!played.delete(word)) played.add(word);
  const chosen = words
    .map((other, sourceIndex) => ({ other, sourceIndex }))
    .filter(({ other }) => played.has(other))
    .map(({ other, sourceIndex }) => ({ ...other, sourceIndex }));
  const { wordIndices: _, ...rest } = clip;
  return clipFromWords(rest, chosen) ?? clip;
};
