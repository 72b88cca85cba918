import type { BoardEdits } from '../../../common/films/board-edits.ts';

/** A quarter turn on, from what the user set or else from how the shot lies now. */
export const rotateShot =
  (key: string | null, from: number | null) =>
  (edits: BoardEdits): BoardEdits => {
    if (key === null) return edits;
    const degrees = ((edits.shotRotations?.[key] ?? from ?? 0) + 90) % 360;
    return { ...edits, shotRotations: { ...edits.shotRotations, [key]: degrees } };
  };
