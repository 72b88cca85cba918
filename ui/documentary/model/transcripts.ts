import type { TranscriptWord } from '../../../common/films/documentary.ts';
import type { SpokenMap } from '../../../common/films/sound-map.ts';
import type { HeardWord, Transcript } from '../../film/model/audio-map.ts';

/** Where an excerpt of a file lies in a reel; seconds. */
export interface ReelPart {
  path: string;
  reelStart: number;
  duration: number;
  sourceStart?: number;
  sourceDuration?: number;
}

/** A word may be heard this long into the next excerpt. */
const OVERHANG = 0.05;

const isKnown = (speaker: string | undefined): speaker is string =>
  Boolean(speaker) && speaker !== 'unknown';

const isSpoken = ({ type = 'word', text, start, end }: HeardWord): boolean =>
  type === 'word' && Boolean(text?.trim()) && Number.isFinite(start) && end >= start;

const placeWord = (
  word: HeardWord & { characters?: TranscriptWord['characters'] },
  { reelStart, duration, sourceStart = 0, sourceDuration }: ReelPart,
): TranscriptWord => {
  const shift = sourceStart - reelStart;
  const speaker = word.speaker_id ?? word.speaker;
  return {
    text: (word.text ?? '').trim(),
    start: Math.max(0, word.start + shift),
    end: Math.min(sourceDuration || duration, word.end + shift),
    ...(isKnown(speaker) && { speaker: String(speaker) }),
    ...(Array.isArray(word.characters) && {
      characters: word.characters.map((character) => ({
        ...character,
        start: character.start + shift,
        end: character.end + shift,
      })),
    }),
  };
};

/** The words of a reel, by the files that they are spoken in, in the time of each file. */
export const sourceWordsFromReels = (
  transcript: Transcript,
  parts: ReelPart[],
): Map<string, TranscriptWord[]> => {
  const files = new Map<string, TranscriptWord[]>();
  for (const word of transcript.words.filter(isSpoken)) {
    const middle = (word.start + word.end) / 2;
    const part = parts.find(
      ({ reelStart, duration }) => reelStart <= middle && middle < reelStart + duration,
    );
    if (!part || word.end > part.reelStart + part.duration + OVERHANG) continue;
    const words = files.get(part.path) ?? [];
    files.set(part.path, words);
    words.push(placeWord(word, part));
  }
  return files;
};

/** Words without a speaker take the one who speaks there, where that is one person. */
export const fillWordSpeakers = <Map extends Pick<SpokenMap, 'files'> | null | undefined>(
  map: Map,
): Map =>
  map && {
    ...map,
    files: map.files.map((file) => ({
      ...file,
      words: file.words?.map((word) => {
        if (isKnown(word.speaker)) return word;
        const middle = (word.start + word.end) / 2;
        const speakers = new Set(
          (file.utterances ?? [])
            .filter(({ start, end }) => start <= middle && middle < end)
            .map(({ speaker }) => speaker)
            .filter(isKnown),
        );
        const [speaker] = speakers;
        return speakers.size === 1 ? { ...word, speaker } : word;
      }),
    })),
  };
