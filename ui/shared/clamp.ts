/** Where there is no room between the two, the least holds. */
export const clamp = (value: number, least: number, most: number): number =>
  Math.max(least, Math.min(most, value));
