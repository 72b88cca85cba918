/*
 * Stores a shot's speed under its key; no key or an unchanged speed returns the same edits.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';

export const setShotSpeed =
  (key: string | null, speed: 0.5 | 1) =>
  (edits: BoardEdits): BoardEdits =>
    key === null || edits.shotSpeeds?.[key] === speed
      ? edits
      : { ...edits, shotSpeeds: { ...edits.shotSpeeds, [key]: speed } };
