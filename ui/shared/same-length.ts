const SAME_LENGTH_SECONDS = 1;

/** Copies of one clip may differ by a little in what their headers say. Null: nobody knows both lengths. */
export const haveSameLength = (length = 0, other = 0): boolean | null =>
  length > 0 && other > 0 ? Math.abs(length - other) <= SAME_LENGTH_SECONDS : null;
