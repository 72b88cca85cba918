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

interface Options {
  /** The cut's length in whole frames, where that differs from its slot's. */
  seconds?: number;
  /** Of a window that is too short for its cut, what there is. */
  lenient?: boolean;
}

export const shotTiming = (
  source: BoardSource,
  { rawRow, duration: slotSeconds, renderStart }: FilmEntry,
  { seconds = slotSeconds, lenient }: Options = {},
): ShotTiming => {
  const { path, duration } = fileOfRow(source.files, rawRow) ?? {};
  // Of a clip that was removed since, only the shot itself knows more.
  const fileEnd = duration ?? rawRow.storageClip?.sourceDuration;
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
