import type { SpeechClip, TimeSpan, TranscriptWord } from '../../../common/films/documentary.ts';
import type { SpokenFile, SpokenMap } from '../../../common/films/sound-map.ts';
import { clipRanges } from './clips.ts';
import { isWordIn } from './words.ts';

/** What an eligible clip may miss of a word at its ends. */
const EDGE = 0.02;

const isInside = (word: TimeSpan, span: TimeSpan): boolean =>
  word.start >= span.start - EDGE && word.end <= span.end + EDGE;

const spansByFile = (clips: SpeechClip[]): Map<string, TimeSpan[]> => {
  const spans = new Map<string, TimeSpan[]>();
  for (const clip of clips)
    spans.set(clip.path, [...(spans.get(clip.path) ?? []), ...clipRanges(clip)]);
  return spans;
};

interface FileView {
  spans: string;
  file: SpokenFile;
}

/** A file of which nothing else was used is the same object as before: its card stays as it is. */
const views = new WeakMap<SpokenFile, FileView>();

const viewOf = (file: SpokenFile, usable: TimeSpan[], used: TimeSpan[]): SpokenFile => {
  const spans = JSON.stringify([usable, used]);
  const known = views.get(file);
  if (known?.spans === spans) return known.file;
  const words = (file.words ?? []).flatMap((word, sourceIndex): TranscriptWord[] => {
    const isShown =
      usable.some((span) => isInside(word, span)) && !used.some((span) => isWordIn(word, span));
    return isShown ? [{ ...word, sourceIndex }] : [];
  });
  const view = { ...file, words };
  views.set(file, { spans, file: view });
  return view;
};

/** What may be used and is not in the script yet, each word with its place in its file. */
export const transcriptViewFiles = (
  map: SpokenMap,
  eligible: SpeechClip[],
  chosen: SpeechClip[],
): SpokenMap => {
  const [usable, used] = [spansByFile(eligible), spansByFile(chosen)];
  const files = map.files.map((file) =>
    viewOf(file, usable.get(file.path) ?? [], used.get(file.path) ?? []),
  );
  return { ...map, files: files.filter(({ words }) => words?.length) };
};

/** So much later a word may begin, or earlier end, when it is heard again. */
const HEARD_AGAIN = 0.15;

/**
 * A clip that begins and ends with whole words, as does each of its ranges. Of words that were not
 * understood again nothing is cut off.
 */
export const snapClipToWords = <Clip extends SpeechClip>(
  clip: Clip,
  files: Pick<SpokenFile, 'path' | 'words'>[],
): Clip => {
  const words = files.find(({ path }) => path === clip.path)?.words;
  if (clip.textUnits || !words?.length) return clip;
  const ranges = clipRanges(clip).map((range) => {
    const held = words.filter((word) => isWordIn(word, range));
    const [first, last] = [held[0], held.at(-1)];
    if (!first || !last) return range;
    return {
      start: first.start > range.start + HEARD_AGAIN ? range.start : first.start,
      end: last.end < range.end - HEARD_AGAIN ? range.end : last.end,
    };
  });
  const [first, last] = [ranges[0], ranges.at(-1)];
  return { ...clip, start: first?.start ?? clip.start, end: last?.end ?? clip.end, ranges };
};
