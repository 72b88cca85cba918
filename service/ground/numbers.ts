export const mean = (values: number[]): number =>
  values.reduce((sum, value) => sum + value, 0) / Math.max(1, values.length);

/** Seconds to the millisecond, shares to a tenth of a percent. */
export const rounded = (value: number): number => Math.round(value * 1000) / 1000;
