import type { SpeechClip, TimeSpan, TranscriptWord } from '../../../common/films/documentary.ts';
import type { SpokenFile } from '../../../common/films/sound-map.ts';

export const wordsText = (words: Pick<TranscriptWord, 'text'>[]): string =>
  words.map(({ text }) => text).join(' ');

/** By its middle: whoever hears the sound again times the words a little differently. */
export const isWordIn = ({ start, end }: TimeSpan, span: TimeSpan): boolean => {
  const middle = (start + end) / 2;
  return middle >= span.start && middle <= span.end;
};

/** The words that lie in a clip as it was first cut. */
export const clipSourceWords = (
  clip: SpeechClip,
  files: Pick<SpokenFile, 'path' | 'words'>[],
): TranscriptWord[] => {
  const { path, start = 0, end = Number.POSITIVE_INFINITY } = clip;
  const words = files.find((file) => file.path === path)?.words ?? [];
  return words.filter((word) => isWordIn(word, { start, end }));
};

/** Neighbours in the transcript are played in one go; `places` tells where each word stands. */
const joinRanges = (words: TranscriptWord[], places: (number | undefined)[]): TimeSpan[] => {
  const ranges: TimeSpan[] = [];
  for (const [index, { start, end }] of words.entries()) {
    const [before, place] = [places[index - 1], places[index]];
    const last = ranges.at(-1);
    const isGap = before !== undefined && place !== undefined && place !== before + 1;
    if (last && !isGap) last.end = end;
    else ranges.push({ start, end });
  }
  return ranges;
};

export const clipFromWords = <Clip extends SpeechClip>(
  clip: Clip,
  words: TranscriptWord[],
): Clip | null => {
  const [first, last] = [words[0], words.at(-1)];
  if (!first || !last || last.end <= first.start) return null;
  const places = words.map(({ sourceIndex }) =>
    Number.isInteger(sourceIndex) ? sourceIndex : undefined,
  );
  const ranges = joinRanges(words, places);
  return { ...clip, start: first.start, end: last.end, text: wordsText(words), ranges };
};

/** A clip of the chosen words alone; null when there are none, or one is not among all words. */
export const clipFromWordSelection = <Clip extends SpeechClip>(
  clip: Clip,
  words: TranscriptWord[],
  chosen: TranscriptWord[],
): Clip | null => {
  const wordIndices = chosen.map((word) => words.indexOf(word));
  const [first, last] = [chosen[0], chosen.at(-1)];
  if (!first || !last || wordIndices.includes(-1)) return null;
  const ranges = joinRanges(chosen, wordIndices);
  const text = wordsText(chosen);
  return { ...clip, start: first.start, end: last.end, text, wordIndices, ranges };
};
