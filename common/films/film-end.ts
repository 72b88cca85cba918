const LONGEST = 2.5;

/** Seconds at a film's end over which its music fades out. */
export const musicFadeOut = (filmLength: number): number => Math.min(LONGEST, filmLength);
