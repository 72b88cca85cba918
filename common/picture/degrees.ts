/** The same angle, from 0 up to but not including 360. */
export const within360 = (degrees: number): number => ((degrees % 360) + 360) % 360;
