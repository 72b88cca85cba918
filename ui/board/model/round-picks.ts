/*
 * Turns the film's entries into the list of cuts to render, each with its file, timing, place in
 * the film, colour and rotation. A running total of the exact durations is converted to frames
 * before and after each entry, and the length between the two goes on to shotTiming. Entries must
 * come in film order, as the start of each depends on those before it.
 */
import type { RoundPick } from '../../../common/films/rounds.ts';
import { baseName } from '../../shared/base-name.ts';
import { boardRowKey } from './board-rows.ts';
import { type BoardSource, fileOfRow } from './board-source.ts';
import type { FilmEntry } from './film-entries.ts';
import { toFrames, toSeconds } from './film-frames.ts';
import { reviewRotations, shotRotation } from './rotation.ts';
import { rowSettingsKey } from './shot-settings.ts';
import { shotTiming } from './shot-timing.ts';

interface Options {
  /** Raises for a shot whose file is not in the project. */
  requirePaths?: boolean;
}

/** The film's cuts as they are rendered: each ends on a frame, and no frame is lost between two. */
export const buildGenerateClipList = (
  source: BoardSource,
  entries: FilmEntry[],
  { requirePaths = true }: Options = {},
): RoundPick[] => {
  const rotations = reviewRotations(source.review);
  let total = 0;
  return entries.map((entry): RoundPick => {
    const { rawRow, row, slot } = entry;
    const name = rawRow.file ?? '';
    const file = fileOfRow(source.files, rawRow);
    // One unavailable file stops the whole list; without requirePaths the row's file name takes
    // the place of the path.
    if (requirePaths && !file?.path)
      throw new Error(`Source file is unavailable for Generate: ${name}`);
    const path = file?.path || name;
    const from = toFrames(total);
    total += entry.duration;
    // Taken as the difference of two positions on the film, not by converting entry.duration
    // alone, so that this cut ends exactly where the next one begins.
    const dur = toSeconds(toFrames(total) - from);
    const { speed, isManual, start, sourceDur } = shotTiming(source, entry, { seconds: dur });
    // The same key finds the shot's colour; with a null key the shot gets none.
    const rotationKey = rowSettingsKey(source, rawRow);
    const color = rotationKey === null ? undefined : source.edits.shotColors?.[rotationKey];
    return {
      file: path,
      name,
      boardKey: boardRowKey(rawRow),
      primaryRank: entry.primaryRank,
      selectionRank: entry.currentRank,
      sectionId: entry.sectionId,
      slotIndex: entry.slotIndex,
      slotStart: slot?.start ?? 0,
      slotEnd: slot?.end ?? 0,
      slotKind: slot?.kind ?? row.slot_kind,
      start,
      dur,
      speed,
      ...(isManual && { manualSpeed: speed }),
      sourceDur,
      ...(color && { color }),
      rotation: shotRotation(
        source.edits,
        rotations,
        file ?? { path, name: baseName(path), cloudName: name },
        rawRow,
      ),
      rotationKey,
      timelineStart: toSeconds(from),
      liveAudio: rawRow.live_audio ?? null,
    };
  });
};
