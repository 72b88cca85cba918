/*
 * Turns the score curve of a whole file into Storage clips, and adds new clips to a session. A
 * long file is split into ranges of one step, and a free range gives its best-scored moment; a
 * shorter file counts as a single range. Extraction changes neither the used spans nor a session,
 * so its clips reach Storage only when they are offered to one.
 */
import type { StorageSession } from '../../../../common/films/board-edits.ts';
import type { Review, StorageClip } from '../../../../common/films/review.ts';
import { LONG_CLIP_SECONDS, reviewMomentStep } from '../../../film/model/moment-policy.ts';
import type { BoardFile } from '../board-source.ts';
import { storageClipId } from './clip.ts';
import { momentSpan } from './fill.ts';
import { isShortFilmSource, type UsedSpans } from './used-spans.ts';

/** The best moments of whole files, for reviews that offer none themselves. */

/** Smaller than any step of a curve. */
const ROUNDING = 0.001;
/** Keeps the last instant of a moment out of the next range. */
const INSIDE = 0.000_001;

export const scoreCurveForFile = (
  review: Review | null,
  { path, cloudName }: BoardFile,
): [second: number, score: number][] | null => {
  const curves = review?.score_curves ?? {};
  return [curves[path], curves[cloudName]].find(Array.isArray) ?? null;
};

/** A clip of each range of a long file, one of a short file as a whole; none of what is used. */
export const extractStorageClips = (
  file: BoardFile,
  review: Review | null,
  used: UsedSpans,
): StorageClip[] => {
  const length = Number(file.duration);
  const curve = scoreCurveForFile(review, file);
  if (!curve || !(length > 0) || isShortFilmSource(file.path, length, used)) return [];
  const seconds = Math.min(momentSpan(review), length);
  const step = length >= LONG_CLIP_SECONDS ? reviewMomentStep(review, length) : length;
  const rangeOf = (time: number) => (step < length ? Math.floor(time / step) : 0);

  // A used span closes every range it touches. With a step of 5, one from 8 to 10.5 closes ranges
  // 1 and 2; one that ends at exactly 10 closes only range 1, since INSIDE is taken off its end.
  const taken = new Set<number>();
  if (step < length)
    for (const { start, end } of used.get(file.path) ?? [])
      for (
        let range = rangeOf(Math.max(0, start));
        range <= rangeOf(Math.min(length, end) - INSIDE);
        range++
      )
        taken.add(range);

  // A moment must lie in one range with its full length. With a step of 5 and 2 seconds, one from
  // 3 to 5 stays and one from 4 to 6 goes, however high its score.
  const moments = curve
    .filter(
      ([start, score]) =>
        Number.isFinite(start) &&
        Number.isFinite(score) &&
        start >= 0 &&
        start + seconds <= length + ROUNDING &&
        rangeOf(start) === rangeOf(start + seconds - INSIDE),
    )
    .toSorted(([start, score], [other, rival]) => rival - score || start - other);
  const chosen: typeof moments = [];
  // These run from best to worst, so the first moment to meet an open range wins it and closes it
  // for the rest.
  for (const moment of moments) {
    const range = rangeOf(moment[0]);
    if (taken.has(range)) continue;
    taken.add(range);
    chosen.push(moment);
  }
  return chosen
    .toSorted(([start], [other]) => start - other)
    .map(([start, score]) => ({
      file: file.path,
      name: file.name,
      start_in_file: start,
      duration: Math.min(seconds, length - start),
      speed: 1,
      score,
      sourceDuration: length,
      rangeStart: rangeOf(start) * step,
      rangeEnd: Math.min(length, (rangeOf(start) + 1) * step),
    }));
};

export const offerStorageClips = (
  session: StorageSession,
  clips: StorageClip[],
  paths: string[],
): StorageSession => {
  // Clips that the batch holds already are not offered again, but their paths are still
  // remembered.
  const known = new Set(session.batch.map(storageClipId));
  const offered = clips.filter((clip) => !known.has(storageClipId(clip)));
  return {
    ...session,
    offered,
    batch: [...session.batch, ...offered],
    sourcePaths: [...new Set([...session.sourcePaths, ...paths])],
  };
};
