/*
 * Sets and removes the colours that the edits keep for each shot, leaving the edits passed in as
 * they are.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import { type ColorGrade, normalizeColor } from '../../../common/picture/color-grade.ts';

/** Each shot by the key of its settings. */
export const colorShots =
  (grades: [key: string, grade: Partial<ColorGrade>][]) =>
  (edits: BoardEdits): BoardEdits => {
    if (grades.length === 0) return edits;
    // A partial grade is made whole first, since it replaces the shot's former grade and is not
    // merged with it.
    const whole = grades.map(([key, grade]) => [key, normalizeColor(grade)]);
    return { ...edits, shotColors: { ...edits.shotColors, ...Object.fromEntries(whole) } };
  };

/**
 * Keys that have no colour are passed over.
 */
export const resetShotColors =
  (keys: string[]) =>
  (edits: BoardEdits): BoardEdits => {
    const left = Object.entries(edits.shotColors ?? {}).filter(([key]) => !keys.includes(key));
    return { ...edits, shotColors: Object.fromEntries(left) };
  };
