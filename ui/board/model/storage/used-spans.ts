import type { BoardEdits } from '../../../../common/films/board-edits.ts';
import type { StorageClip } from '../../../../common/films/review.ts';
import type { DraftRound } from '../../../../common/films/rounds.ts';
import { LONG_CLIP_SECONDS } from '../../../film/model/moment-policy.ts';
import { type BoardSurroundings, readPieces, SHELF, STORAGE } from '../board-pieces.ts';
import { fileOfRow } from '../board-source.ts';
import { storageClipRange } from './clip.ts';

/** What the film and all beside it take of the footage, Storage aside. */

export interface UsedSpan {
  /** Path of the source. */
  file: string;
  /** Seconds of the source. */
  start: number;
  end: number;
  sectionId: string;
  /** Only a film that was rendered before uses it. */
  previousRound: boolean;
}

/** By the paths of their sources. */
export type UsedSpans = ReadonlyMap<string, UsedSpan[]>;

/** A shot takes no less. */
const LEAST_SECONDS = 2;
/** Two stretches that touch do not overlap. */
const TOUCHING = 0.001;

export const spansByFile = (spans: UsedSpan[]): UsedSpans => {
  const byFile = new Map<string, UsedSpan[]>();
  for (const span of spans) {
    if (!span.file || !(span.end > span.start)) continue;
    const own = byFile.get(span.file);
    if (own) own.push(span);
    else byFile.set(span.file, [span]);
  }
  return byFile;
};

export const usedSpans = (
  board: BoardSurroundings,
  edits: BoardEdits,
  rounds: DraftRound[],
): UsedSpans => {
  const pieces = readPieces(board, edits);
  const shots = [...pieces]
    .filter(([list]) => list !== SHELF && list !== STORAGE)
    .flatMap(([, list]) => list)
    .flatMap(({ row, sectionId }) => {
      if (!row) return [];
      const start = Number(row.start);
      const end = start + Math.max(LEAST_SECONDS, Number(row.end) - start || 0);
      const file = fileOfRow(board.files, row)?.path ?? '';
      return [{ file, start, end, sectionId, previousRound: false }];
    });
  const shelf = (pieces.get(SHELF) ?? []).flatMap(({ clip, sectionId }) =>
    clip ? [{ ...storageClipRange(clip), sectionId, previousRound: false }] : [],
  );
  const rendered = rounds.flatMap(({ picks }) =>
    picks.map(({ file, start, dur, speed = 1, sectionId = '' }) => {
      const end = start + dur * (speed > 0 ? speed : 1);
      return { file, start, end, sectionId, previousRound: true };
    }),
  );
  return spansByFile([...shots, ...shelf, ...rendered]);
};

const isUsedNow = ({ previousRound }: UsedSpan): boolean => !previousRound;

const isShort = (duration: number | undefined): boolean =>
  Number(duration) > 0 && Number(duration) < LONG_CLIP_SECONDS;

/** A short source is in the film as a whole, whatever the film shows of it. */
export const isShortFilmSource = (
  path: string,
  duration: number | undefined,
  used: UsedSpans,
): boolean => isShort(duration) && used.has(path);

/**
 * Where a cut of so many seconds of source lies in the stretch that a clip stands for, as near its
 * middle as it can. Null when it is too long, or something there is used already.
 */
export const fitCutIntoStorageClip = (
  clip: StorageClip,
  seconds: number,
  used: UsedSpans,
): { start: number; end: number } | null => {
  const { file, start_in_file, duration, sourceDuration = Number.POSITIVE_INFINITY } = clip;
  const from = Math.max(0, clip.rangeStart ?? 0);
  const to = Math.min(sourceDuration, clip.rangeEnd ?? sourceDuration);
  if (!(seconds > 0) || !Number.isFinite(to) || seconds > to - from + TOUCHING) return null;
  const taken = (used.get(file) ?? []).filter(isUsedNow);
  if (taken.length > 0 && isShort(clip.sourceDuration)) return null;
  if (taken.some(({ start, end }) => Math.min(end, to) - Math.max(start, from) > TOUCHING))
    return null;
  const centred = start_in_file + duration / 2 - seconds / 2;
  const start = Math.max(from, Math.min(to - seconds, centred));
  return { start, end: start + seconds };
};
