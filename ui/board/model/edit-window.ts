import type { BoardRow } from '../../../common/films/review.ts';
import type { SlotKind } from '../../../common/films/song-contract.ts';

/** The exact stretch of source that a shot plays, where one was chosen. */

const SAME_TIME = 0.001;
/** A window may miss its cut by less than a frame. */
const CLOSE_ENOUGH = 0.03;

export interface CutLength {
  /** Seconds of the film. */
  duration: number;
  speed: number;
}

/** A shot from Storage gets the range that was prepared for such a cut, if there is one. */
export const storageEditWindow = (
  row: BoardRow,
  { duration, speed }: CutLength,
  kind: SlotKind | undefined,
): BoardRow => {
  const { storageClip: clip } = row;
  if (!clip?.storage_ranges || row.edit_window?.version === 1) return row;
  const from = clip.start_in_file;
  const to = from + clip.duration;
  const span = duration * speed;
  const range = clip.storage_ranges.find(
    ({ start, end, ...made }) =>
      made.kind === kind &&
      Math.abs(made.duration - duration) <= SAME_TIME &&
      made.speed === speed &&
      span > 0 &&
      start >= from &&
      end <= to + SAME_TIME &&
      Math.abs(end - start - span) <= CLOSE_ENOUGH &&
      start + span <= to + SAME_TIME,
  );
  if (!range) return row;
  const edit_window = {
    version: 1,
    start: range.start,
    end: range.start + span,
    speed,
    candidate_start: from,
    candidate_end: to,
  };
  return { ...row, edit_window };
};

export interface SourceSpan {
  start: number;
  /** Seconds of source. */
  sourceDur: number;
}

/**
 * Null without a chosen window. One that cannot fill the cut raises, for a render must not show what
 * nobody chose; `lenient` answers what there is of it, to look at.
 */
export const selectedShotTiming = (
  { edit_window: window }: BoardRow,
  { duration, speed }: CutLength,
  { lenient = false } = {},
): SourceSpan | null => {
  if (window?.version !== 1) return null;
  const { start, end, candidate_start: from = Number.NaN, candidate_end: to = Number.NaN } = window;
  const sourceDur = duration * speed;
  if (!(start >= 0 && end > start && sourceDur > 0 && Number.isFinite(end + sourceDur))) {
    if (lenient) return null;
    throw new Error('Invalid selected shot timing');
  }
  if (sourceDur <= end - start + CLOSE_ENOUGH) return { start, sourceDur };
  if (to - from + SAME_TIME >= sourceDur)
    return { start: Math.max(from, Math.min(start, to - sourceDur)), sourceDur };
  if (lenient) return { start, sourceDur: end - start };
  throw new Error('The selected moment is too short for this cut. Choose another shot.');
};
