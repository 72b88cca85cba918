/** Films have 25 frames a second, and every cut lies on one. */
const FPS = 25;

export const toFrames = (seconds: number): number => Math.round(seconds * FPS);

export const toSeconds = (frames: number): number => frames / FPS;
