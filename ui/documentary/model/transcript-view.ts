import type { SpeechClip, TimeSpan, TranscriptWord } from '../../../common/films/documentary.ts';
import type { SpokenFile, SpokenMap } from '../../../common/films/sound-map.ts';
import { clipRanges } from './clips.ts';

/** What an eligible clip may miss of a word at its ends. */
const EDGE = 0.02;
/** What a range may miss of a word at its ends. */
const SLACK = 0.05;

const isInside = (word: TimeSpan, span: TimeSpan, slack: number): boolean =>
  word.start >= span.start - slack && word.end <= span.end + slack;

const spansByFile = (clips: SpeechClip[]): Map<string, TimeSpan[]> => {
  const spans = new Map<string, TimeSpan[]>();
  for (const clip of clips)
    spans.set(clip.path, [...(spans.get(clip.path) ?? []), ...clipRanges(clip)]);
  return spans;
};

/** What may be used and is not in the script yet, each word with its place in its file. */
export const transcriptViewFiles = (
  map: SpokenMap,
  eligible: SpeechClip[],
  chosen: SpeechClip[],
): SpokenMap => {
  const [usable, used] = [spansByFile(eligible), spansByFile(chosen)];
  const wordsOf = ({ path, words = [] }: SpokenFile): TranscriptWord[] => {
    const [mayUse, isUsed] = [usable.get(path) ?? [], used.get(path) ?? []];
    return words.flatMap((word, sourceIndex) => {
      const isShown =
        mayUse.some((span) => isInside(word, span, EDGE)) &&
        !isUsed.some(({ start, end }) => word.start < end && word.end > start);
      return isShown ? [{ ...word, sourceIndex }] : [];
    });
  };
  const files = map.files.map((file) => ({ ...file, words: wordsOf(file) }));
  return { ...map, files: files.filter(({ words }) => words.length > 0) };
};

/** A clip that begins and ends with whole words, as does each of its ranges. */
export const snapClipToWords = <Clip extends SpeechClip>(
  clip: Clip,
  files: Pick<SpokenFile, 'path' | 'words'>[],
): Clip => {
  const words = files.find(({ path }) => path === clip.path)?.words;
  if (clip.textUnits || !words?.length) return clip;
  const ranges = clipRanges(clip).map((range) => {
    const held = words.filter((word) => isInside(word, range, SLACK));
    const [first, last] = [held[0], held.at(-1)];
    return first && last ? { start: first.start, end: last.end } : range;
  });
  const [first, last] = [ranges[0], ranges.at(-1)];
  return { ...clip, start: first?.start ?? clip.start, end: last?.end ?? clip.end, ranges };
};
