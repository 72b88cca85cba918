import type { BoardRow } from '../../../common/films/review.ts';
import { type BoardSource, fileOfRow } from './board-source.ts';
import { speedForShot } from './clip-speed.ts';
import { type SourceSpan, selectedShotTiming } from './edit-window.ts';
import type { FilmEntry } from './film-entries.ts';
import { rowSettingsKey, speedOverride } from './shot-settings.ts';

/** What of its source a cut plays, and how fast. */
export interface ShotTiming extends SourceSpan {
  speed: number;
  /** The speed was set by the user. */
  isManual: boolean;
}

/** Slow motion may take this much of the source, however short the cut is. */
const SLOW_SOURCE_SECONDS = 2;

/** A shot at a place in the film. */
type PlacedShot = Pick<FilmEntry, 'rawRow' | 'duration' | 'renderStart'>;

interface Options {
  /** The cut's length in whole frames, where that differs from its slot's. */
  seconds?: number;
  /** Of a window that is too short for its cut, what there is. */
  lenient?: boolean;
}

/** Of a clip that was removed since, only the shot itself knows more. */
const fileEndOf = ({ files }: BoardSource, row: BoardRow): number | undefined =>
  fileOfRow(files, row)?.duration ?? row.storageClip?.sourceDuration;

export const shotTiming = (
  source: BoardSource,
  { rawRow, duration: slotSeconds, renderStart }: PlacedShot,
  { seconds = slotSeconds, lenient }: Options = {},
): ShotTiming => {
  const path = fileOfRow(source.files, rawRow)?.path;
  const fileEnd = fileEndOf(source, rawRow);
  const key = rowSettingsKey(source, rawRow);
  const requestedSpeed = speedOverride(source.edits, key);
  const speed = speedForShot(source, { duration: slotSeconds, path, row: rawRow, requestedSpeed });
  const isManual = speed === requestedSpeed;
  const window = selectedShotTiming(rawRow, { duration: slotSeconds, speed }, { lenient });
  if (window) return { ...window, speed, isManual };
  const played = seconds * speed;
  const wanted = isManual
    ? (rawRow.storageClip?.start_in_file ?? rawRow.start ?? renderStart)
    : renderStart;
  // Where its file ended the picture would stand still.
  const start = Math.max(0, fileEnd ? Math.min(wanted, fileEnd - played) : wanted);
  const isWhole = isManual || rawRow.broll || rawRow.is_detail || speed >= 1;
  const sourceDur = isWhole ? played : Math.max(SLOW_SOURCE_SECONDS, played);
  return { start, sourceDur, speed, isManual };
};

/** A last picture that stands still for so many seconds is not seen to do so. */
const UNSEEN = 0.1;

/** Whether the shot moves until its cut is over: some clips are shorter. */
export const fillsCut = (source: BoardSource, shot: PlacedShot): boolean => {
  const fileEnd = fileEndOf(source, shot.rawRow);
  try {
    return !fileEnd || shot.duration * shotTiming(source, shot).speed <= fileEnd + UNSEEN;
  } catch {
    // The stretch that was chosen of it is too short.
    return false;
  }
};
