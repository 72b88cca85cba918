/*
 * Fills a Storage session from what a review offers beside its film. Candidates become clips in
 * one go, once the file of each is known with a length, and the session is then marked as ready.
 * Rows that the review names as replacements are added by a separate step, which does nothing
 * until the session is ready or holds clips. Both steps build a new session, and hand back the
 * given one when there is nothing to do.
 */
import type { StorageSession } from '../../../../common/films/board-edits.ts';
import type { BoardRow, Review, StorageClip } from '../../../../common/films/review.ts';
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import { reviewMomentStep } from '../../../film/model/moment-policy.ts';
import { rankOf, reviewSelections } from '../board-rows.ts';
import { type BoardFile, type BoardFiles, fileOfRow } from '../board-source.ts';
import type { SectionCluster } from '../section-clusters.ts';
import { rowToStorageClip, storageClipId } from './clip.ts';
import { EMPTY_BROLL_SESSION } from './session.ts';
import { bySource, restoreStorageOrder } from './source-order.ts';

/** What the review offers beside its film becomes Storage. */

/** A candidate may end so long after its file. */
const MEASURED_OTHERWISE = 0.05;

/** How much of a source a moment shows. */
export const momentSpan = (review: Review | null): number => review?.selector?.window_seconds || 2;

/** Ranks of the shots that the review names as another's alternatives. */
export const replacementRanks = (review: Review | null): Set<number> =>
  new Set(
    Object.values(review?.tovix_edit?.replacements ?? {})
      .filter(Array.isArray)
      .flatMap((ranks) => ranks.map(Number))
      .filter(Number.isFinite),
  );

/** Waits until each candidate's file is known with its length; then never again. */
export const storageSessionFromReview = (
  session: StorageSession | undefined,
  review: Review | null,
  files: BoardFiles,
): StorageSession | undefined => {
  const candidates = review?.storage_candidates;
  // A second run would bring back candidates that have left the batch since, so readyOptions ends
  // it here.
  if (!Array.isArray(candidates) || session?.readyOptions) return session;
  const known = candidates.flatMap((candidate) => {
    const file = files.get(candidate.file);
    return file?.path && Number(file.duration) > 0 ? [{ ...candidate, file }] : [];
  });
  // One file without a length holds back all candidates. An empty list passes and makes the
  // session ready at once.
  if (known.length < candidates.length) return session;

  const clips = new Map<string, StorageClip>();
  for (const candidate of known) {
    const { file, start, end, moment_start: from, section_id } = candidate;
    const length = Number(file.duration);
    // A file of 10 seconds accepts an end up to 10.05. Candidates that are empty, reversed or
    // start before zero are dropped without holding back the others.
    if (!(start >= 0 && end > start && end <= length + MEASURED_OTHERWISE)) continue;
    const step = reviewMomentStep(review, length);
    // The range runs one step on from the moment's start but not past the file: from 10 with a
    // step of 5 it is 10 to 15. Without a moment start it is the whole file. A later end of the
    // candidate widens it, so the clip does not end outside its range.
    const clip: StorageClip = {
      file: file.path,
      name: file.name,
      start_in_file: start,
      duration: end - start,
      storage_ranges: candidate.storage_ranges ?? [],
      source_fps: candidate.source_fps,
      in_camera_slow: candidate.in_camera_slow,
      speed: 1,
      sourceDuration: length,
      rangeStart: from ?? 0,
      rangeEnd: Math.max(end, from === undefined ? length : Math.min(length, from + step)),
      rotation: review?.rotations?.[file.cloudName] ?? 0,
      sectionId: normalizeSectionId(section_id),
    };
    // Of candidates with the same id the first stays, but a clip that the session already holds
    // replaces it below.
    const id = storageClipId(clip);
    if (!clips.has(id)) clips.set(id, clip);
  }
  // Shots that were taken out of the film meanwhile lie there as well.
  for (const clip of session?.batch ?? []) clips.set(storageClipId(clip), clip);
  const batch = [...clips.values()].sort(bySource(files));
  return {
    ...EMPTY_BROLL_SESSION,
    ...session,
    batch,
    readyOptions: true,
    sourcePaths: [...new Set(batch.map(({ file }) => file))],
  };
};

interface Surroundings {
  review: Review | null;
  files: BoardFiles;
  clusters: SectionCluster[];
  /** Of the clips that lie elsewhere on the board. */
  occupied: ReadonlySet<string>;
}

/** The shots that the review names as alternatives lie in Storage too. */
export const addHiddenRowsToStorage = (
  session: StorageSession | undefined,
  { review, files, clusters, occupied }: Surroundings,
): StorageSession | undefined => {
  const ranks = replacementRanks(review);
  if (ranks.size === 0 || !session || !(session.readyOptions || session.batch.length > 0))
    return session;
  // Picked clips count as present too. Each clip found below joins the set, so two rows with the
  // same id give one clip.
  const known = new Set([...session.batch, ...session.picked].map(storageClipId));
  const clipOf = (row: BoardRow, file: BoardFile | undefined) =>
    rowToStorageClip(row, file, {
      sectionId: normalizeSectionId(row.section_id),
      span: momentSpan(review),
    });
  const hidden = reviewSelections(review).flatMap((row) => {
    const clip = ranks.has(rankOf(row)) ? clipOf(row, fileOfRow(files, row)) : null;
    if (!clip || known.has(storageClipId(clip)) || occupied.has(storageClipId(clip))) return [];
    known.add(storageClipId(clip));
    return [clip];
  });
  if (hidden.length === 0) return session;
  const sourcePaths = [...new Set([...session.sourcePaths, ...hidden.map(({ file }) => file)])];
  // The new clips are only appended here; the restore moves them to the section of their file and
  // into filmed order.
  return restoreStorageOrder(
    { ...session, batch: [...session.batch, ...hidden], sourcePaths },
    files,
    clusters,
  );
};
