import type { SpeechClip, TranscriptWord } from '../../../common/films/documentary.ts';
import type { SpokenMap } from '../../../common/films/sound-map.ts';
import { clipRanges } from '../model/clips.ts';
import { clipFromWords, isWordIn } from '../model/words.ts';

/** What a clip was cut from; one of an earlier version has no words of its own. */
export const sourceWords = (original: SpeechClip, map: SpokenMap | null): TranscriptWord[] => {
  if (original.words?.length) return original.words;
  const spoken = map?.files.find(({ path }) => path === original.path)?.words ?? [];
  return wordsOfClip({ ...original, wordIndices: undefined }, spoken);
};

/** The words that a clip plays, of those that it was cut from. */
export const wordsOfClip = (clip: SpeechClip, words: TranscriptWord[]): TranscriptWord[] => {
  const ranges = clipRanges(clip);
  return clip.wordIndices
    ? clip.wordIndices.flatMap((place) => words[place] ?? [])
    : words.filter((word) => ranges.some((range) => isWordIn(word, range)));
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
