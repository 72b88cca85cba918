export const mean = (values: number[]): number =>
  values.reduce((sum, value) => sum + value, 0) / Math.max(1, values.length);

/** Seconds to the millisecond, shares to a tenth of a percent. */
export const rounded = (value: number): number => Math.round(value * 1000) / 1000;

/** The value in the middle; of two the later one. */
export const middleOf = (values: number[]): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
