/*
 * Turns stretches of a transcript into clips for a documentary. One way joins each run of
 * utterances into a single clip; the other makes a clip of every usable utterance in the given
 * footage. Both end in excerptOf, so their clips share one shape, with a single range over the
 * whole stretch.
 */
import type { SpeechClip } from '../../../common/films/documentary.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { SpokenFile, SpokenMap, Utterance } from '../../../common/films/sound-map.ts';

/** A clip with a place in its file. */
export type Excerpt = SpeechClip & { start: number; end: number };

/** Utterances of one source, both ends included. */
export interface SpeechRun {
  source: number;
  first: number;
  last: number;
}

/** What the service proposes, and all that may be used. */
export interface DocumentarySpeechResult {
  excerpts: SpeechRun[];
  eligible: SpeechRun[];
}

const excerptOf = (
  { path, name, audioPath, recorderSync }: SpokenFile,
  { start, end, text }: Utterance,
): Excerpt => ({
  ...{ path, name, audioPath, start, end, text },
  ...(recorderSync && { recorderSync }),
  ranges: [{ start, end }],
});

const clipOfRun = ({ files }: SpokenMap, { source, first, last }: SpeechRun): Excerpt => {
  const file = files[source];
  // Both ends count: first 2 and last 4 take three utterances, and the pauses between them are
  // part of the clip.
  const spoken = file?.utterances?.slice(first, last + 1) ?? [];
  const [start, end] = [spoken[0]?.start, spoken.at(-1)?.end];
  // Compared with undefined, as a start of 0 is valid. One run that points at nothing fails the
  // whole result.
  if (!file || start === undefined || end === undefined) throw new Error('Clips unavailable.');
  return excerptOf(file, { start, end, text: spoken.map(({ text }) => text).join(' ') });
};

export const excerptClipsFromResult = (
  { excerpts, eligible }: DocumentarySpeechResult,
  map: SpokenMap,
) => ({
  options: excerpts.map((run) => clipOfRun(map, run)),
  eligible: eligible.map((run) => clipOfRun(map, run)),
});

const isSpoken = ({ start, end, text }: Utterance): boolean =>
  text.trim() !== '' && Number.isFinite(start) && Number.isFinite(end) && start >= 0 && end > start;

/** Every utterance could be a clip: a script of an earlier day may hold any of them. */
export const utteranceClips = (
  map: SpokenMap,
  files: FootageFile[],
): (Excerpt & { id: string })[] => {
  const names = new Map(files.map(({ path, name }) => [path, name]));
  return map.files
    .filter(({ path }) => names.has(path))
    .flatMap((file) =>
      (file.utterances ?? []).flatMap((utterance, index) => {
        if (!isSpoken(utterance)) return [];
        const { start, end, text } = utterance;
        const name = names.get(file.path) || file.name;
        // The index counts skipped utterances too, so it is the place in the file, and it keeps
        // utterances with equal times apart.
        const id = JSON.stringify([file.path, start, end, index]);
        return [{ ...excerptOf({ ...file, name }, { start, end, text: text.trim() }), id }];
      }),
    );
};
